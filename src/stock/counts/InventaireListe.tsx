import { Chip } from '../../kit/Chip';
import { formatNombre } from '../../kit/formats';
import { Note } from '../../kit/Note';
import { Code, Name } from '../../kit/Num';
import { useOnline } from '../../kit/online';
import { isTrue } from '../../kit/reads/recordValues';
import { EntryCard } from '../EntryCard';
import { type FicheCardProps, FichesPage } from '../FichesPage';
import { ficheDate } from '../ficheDate';
import { type FicheInventaire, listerFichesInventaire } from './comptageApi';
import { messageComptageHorsLigne } from './countTexts';
import { NouvelleFicheInventaireSheet } from './NouvelleFicheInventaireSheet';
import './InventaireListe.css';

export function InventaireListe() {
  const { online } = useOnline();
  return (
    <FichesPage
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
      card={FicheCard}
      add="Nouvelle fiche d’inventaire"
      canAdd={online}
      newFiche={NouvelleFicheInventaireSheet}
    />
  );
}

const STATUTS_FICHE_INVENTAIRE: Record<string, string> = { draft: 'BROUILLON', in_progress: 'EN COURS' };

function FicheCard({ fiche, onOpen }: FicheCardProps<FicheInventaire>) {
  const { number, status, createdByName, date } = fiche;
  const isOld = isTrue(fiche.ancienneRegle);
  const day = ficheDate(date);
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
        <Progress counted={fiche.countedLines ?? 0} total={fiche.totalLines ?? 0} />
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
