import { Code } from '../../kit/Num';
import { EntryCard } from '../EntryCard';
import { EntryOnly } from '../EntryOnly';
import { type FicheCardProps, FichesPage } from '../FichesPage';
import { linesText, titreFicheCasse } from './breakageTexts';
import { type FicheCasse, listerFichesCasse } from './casseApi';
import { NouvelleFicheCasseSheet } from './NouvelleFicheCasseSheet';

/** The breakage fiches that are still open to entry. */
export function CasseListe() {
  return (
    <FichesPage
      title="Casse"
      path="casse"
      read={listerFichesCasse}
      head={<EntryOnly />}
      empty={{
        icon: 'breakage',
        title: 'Aucune fiche en brouillon',
        message: 'Créez une fiche pour saisir la casse du jour.',
      }}
      card={FicheCard}
      add="Nouvelle fiche de casse"
      newFiche={NouvelleFicheCasseSheet}
    />
  );
}

function FicheCard({ fiche, onOpen }: FicheCardProps<FicheCasse>) {
  const { number, scope, totalLines = 0 } = fiche;
  return (
    <EntryCard title={titreFicheCasse(fiche)} onClick={onOpen}>
      <span className="entry-card__line">
        <Code>{number}</Code> · <span>{scope === 'packaging' ? 'Emballages' : 'Produits'}</span> ·{' '}
        <span>{linesText(totalLines)}</span>
      </span>
    </EntryCard>
  );
}
