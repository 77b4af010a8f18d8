import { SmallButton } from '../kit/Button';
import { formatAriary } from '../kit/formats';
import { Icon } from '../kit/icons';
import { Note, NoteButton } from '../kit/Note';
import { Num } from '../kit/Num';
import { nettoyerMessage } from '../kit/reads/erreurLecture';
import type { Read } from '../kit/reads/useRead';
import { type ClientEncours, libelleBordereauxEnCours, MSG_ENCOURS_ILLISIBLE } from '../orders/outstanding';

interface EncoursCardProps {
  read: Read<ClientEncours>;
  onDetail: () => void;
}

/** What a customer owes, on his page. */
export function EncoursCard({ read: { data, reading, error, refresh }, onDetail }: EncoursCardProps) {
  const isKnown = data !== undefined && !reading && error === null;
  return (
    <section className="card card--pad">
      <div className="card__head">
        <h2 className="card__title">Encours</h2>
        {isKnown && (
          <SmallButton onClick={onDetail}>
            <span className="client__detail">
              Détail
              <Icon name="next" size={16} />
            </span>
          </SmallButton>
        )}
      </div>
      {reading && (
        <p className="client__reading">
          <Icon name="waiting" />
          Lecture de l'encours…
        </p>
      )}
      {!reading && error !== null && (
        <Note
          tone="error"
          text={
            <>
              <strong>{MSG_ENCOURS_ILLISIBLE}</strong> · <span>{nettoyerMessage(error)}</span>
            </>
          }
          button={<NoteButton action={refresh}>Réessayer</NoteButton>}
        />
      )}
      {isKnown && (
        <div className="client__outstanding">
          <Figure label="Encours NU" amount={data.merchandiseOutstanding} tone="is-danger" />
          <Figure label="Encours Emballage" amount={data.packagingOutstanding} tone="is-warning" />
          <div>
            <span className="caps">Bordereaux</span>
            <p>{libelleBordereauxEnCours(data.slipCount)}</p>
          </div>
        </div>
      )}
    </section>
  );
}

const Figure = ({ label, amount, tone }: { label: string; amount: number; tone: string }) => (
  <div>
    <span className="caps">{label}</span>
    <p className="client__amount">
      <Num className={amount > 0 ? tone : 'is-off'}>{formatAriary(amount)}</Num>
    </p>
  </div>
);
