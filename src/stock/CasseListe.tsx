import { Code } from '../kit/Num';
import { linesText, titreFicheCasse } from './breakageTexts';
import { type FicheCasse, listerFichesCasse } from './casseApi';
import { EntryCard } from './EntryCard';
import { EntryOnly } from './EntryOnly';
import { NouvelleFicheCasseSheet } from './NouvelleFicheCasseSheet';
import { type SheetCardProps, SheetsPage } from './SheetsPage';

/** The breakage sheets that are still open to entry. */
export function CasseListe() {
  return (
    <SheetsPage
      title="Casse"
      path="casse"
      read={listerFichesCasse}
      head={<EntryOnly />}
      empty={{
        icon: 'breakage',
        title: 'Aucune fiche en brouillon',
        message: 'Créez une fiche pour saisir la casse du jour.',
      }}
      card={SheetCard}
      add="Nouvelle fiche de casse"
      newSheet={NouvelleFicheCasseSheet}
    />
  );
}

function SheetCard({ sheet, onOpen }: SheetCardProps<FicheCasse>) {
  const { number, scope, totalLines = 0 } = sheet;
  return (
    <EntryCard title={titreFicheCasse(sheet)} onClick={onOpen}>
      <span className="entry-card__line">
        <Code>{number}</Code> · <span>{scope === 'packaging' ? 'Emballages' : 'Produits'}</span> ·{' '}
        <span>{linesText(totalLines)}</span>
      </span>
    </EntryCard>
  );
}
