import { Chip } from '../kit/Chip';
import { formatNombre } from '../kit/formats';
import { Note } from '../kit/Note';
import { Code, Name } from '../kit/Num';
import { useOnline } from '../kit/online';
import { isTrue } from '../kit/reads/recordValues';
import { type FicheInventaire, listerFichesInventaire } from './comptageApi';
import { messageComptageHorsLigne } from './countTexts';
import { EntryCard } from './EntryCard';
import { NouvelleFicheInventaireSheet } from './NouvelleFicheInventaireSheet';
import { type SheetCardProps, SheetsPage } from './SheetsPage';
import { sheetDate } from './sheetDate';
import './InventaireListe.css';

export function InventaireListe() {
  const { online } = useOnline();
  return (
    <SheetsPage
      title="Inventaire"
      path="inventaire"
      read={listerFichesInventaire}
      head={!online && <Note className="page-alert" tone="warning" role="alert" text={messageComptageHorsLigne()} />}
      foot={
        <p className="entry-only">
          <b>Vous saisissez, le bureau valide.</b> Rien n’est appliqué au stock depuis le téléphone.
        </p>
      }
      empty={{
        icon: 'inventory',
        title: 'Aucune fiche d’inventaire',
        message: 'Créez une fiche pour compter l’entrepôt.',
      }}
      card={SheetCard}
      add="Nouvelle fiche d’inventaire"
      canAdd={online}
      newSheet={NouvelleFicheInventaireSheet}
    />
  );
}

const STATUTS_FICHE_INVENTAIRE: Record<string, string> = { draft: 'BROUILLON', in_progress: 'EN COURS' };

function SheetCard({ sheet, onOpen }: SheetCardProps<FicheInventaire>) {
  const { number, status, createdByName, date } = sheet;
  const isOld = isTrue(sheet.ancienneRegle);
  const day = sheetDate(date);
  return (
    <EntryCard
      disabled={isOld}
      title={<Code>{number}</Code>}
      end={
        <Chip tone={status === 'in_progress' && !isOld ? 'info' : undefined}>
          {isOld ? 'ANCIENNE' : (STATUTS_FICHE_INVENTAIRE[status] ?? status)}
        </Chip>
      }
      onClick={onOpen}
    >
      <span className="entry-card__line">
        {createdByName && <Name>{createdByName}</Name>}
        {createdByName && day && ' · '}
        {day && <span className="num">{day}</span>}
      </span>
      {isOld ? (
        <span className="entry-card__line">Fiche créée avant la 2.0.29 : à terminer au bureau.</span>
      ) : (
        <Progress counted={sheet.countedLines ?? 0} total={sheet.totalLines ?? 0} />
      )}
    </EntryCard>
  );
}

function Progress({ counted, total }: { counted: number; total: number }) {
  const percent = total > 0 ? Math.round((100 * counted) / total) : 0;
  return (
    <>
      <span className="entry-card__line">{`${formatNombre(counted)} sur ${formatNombre(total)} comptés · ${percent} %`}</span>
      <span className="count-progress">
        <i style={{ width: `${percent}%` }} />
      </span>
    </>
  );
}
