import { formatAriary } from '../../kit/formats';
import { onTap } from '../../kit/gestures';
import { Icon } from '../../kit/icons';
import { Note, NoteButton } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import type { ChoixTarif, EtatTarifs } from './lineTariffs';

export interface ChoixTarifLigneProps {
  etat: EtatTarifs;
  choix: readonly ChoixTarif[] | null;
  /** The key of the selected choice. */
  cle: string;
  onChoisir: (key: string) => void;
  onReessayer: () => void;
  /** The prices are being read again. */
  enRelecture: boolean;
  quantite: number;
  colisIndisponible: boolean;
  /** The line has a tariff of its own. */
  ligneMarquee: boolean;
}

/** The tariffs that one line can be priced at, in place of the customer's. */
export function ChoixTarifLigne({ choix, cle, onChoisir, enRelecture, quantite, ...state }: ChoixTarifLigneProps) {
  return (
    <section className="order-section">
      <h3 className="field__label">Tarif</h3>
      <TariffNotice {...state} />
      {choix && (
        <div role="radiogroup" aria-label="Tarif de la ligne">
          {choix.map((choice) => (
            <TariffChoice
              key={choice.cle}
              choice={choice}
              isSelected={choice.cle === cle}
              quantity={quantite}
              onChoose={() => onChoisir(choice.cle)}
            />
          ))}
        </div>
      )}
      {enRelecture && (
        <p className="entry-waiting">
          <Icon name="waiting" size={16} />
          <span>Mise à jour des prix…</span>
        </p>
      )}
      <p className="field__help">
        Le prix vient toujours du tarif choisi (rien à taper). Le changement est inscrit au journal d'audit.
      </p>
    </section>
  );
}

/** Why no tariff can be chosen, if so. */
function TariffNotice({
  etat,
  onReessayer,
  colisIndisponible,
  ligneMarquee,
}: Pick<ChoixTarifLigneProps, 'etat' | 'onReessayer' | 'colisIndisponible' | 'ligneMarquee'>) {
  if (colisIndisponible) {
    return (
      <Note
        tone="warning"
        text={
          <>
            <span>
              Le colis de cette ligne n’existe plus, a changé ou n’a plus de prix de vente : son tarif ne peut pas être
              changé (son prix serait celui de l’unité). Choisissez d’abord un autre colis, ou retirez la ligne.
            </span>
            {ligneMarquee && (
              <>
                {' '}
                <span>
                  Cette ligne a un tarif de ligne : tant qu’elle garde ce colis, le bon sera refusé à l’enregistrement.
                </span>
              </>
            )}
          </>
        }
      />
    );
  }
  if (etat.etat === 'erreur') {
    return (
      <Note
        tone="warning"
        text={`Les tarifs n'ont pas pu être lus (${etat.erreur}) : le tarif de cette ligne ne peut pas être changé pour l'instant ; la quantité reste modifiable.`}
      >
        <NoteButton action={onReessayer}>Réessayer</NoteButton>
      </Note>
    );
  }
  if (etat.etat !== 'ok') {
    return (
      <p className="entry-waiting">
        <Icon name="waiting" size={16} />
        <span>Lecture des tarifs…</span>
      </p>
    );
  }
  if (etat.entrepot === 'connu') return null;
  return (
    <Note
      tone="warning"
      text="Ce bon n’a pas d’entrepôt (ou son entrepôt est introuvable) : aucun tarif de ligne ne peut être choisi."
    />
  );
}

interface TariffChoiceProps {
  choice: ChoixTarif;
  isSelected: boolean;
  quantity: number;
  onChoose: () => void;
}

function TariffChoice({ choice, isSelected, quantity, onChoose }: TariffChoiceProps) {
  const { name, estClient, unitPrice, discount, source, sansTarif, aujourdhui, nonPropose } = choice;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a native radio button could hold none of this
    <button
      type="button"
      role="radio"
      aria-checked={isSelected}
      className={isSelected ? 'order-tariff tap is-selected' : 'order-tariff tap'}
      onClick={onTap(onChoose, 6)}
    >
      <span className="order-tariff__text">
        <b>{estClient ? <ClientTariff name={name} /> : <Name>{name || '—'}</Name>}</b>
        {sansTarif && (
          <small>
            {source === 'packaging'
              ? 'pas de tarif pour ce colis : prix du colis'
              : 'pas de tarif pour cet article : prix de base'}
          </small>
        )}
        {aujourdhui && (
          <small>{`tarif du client aujourd’hui : ${formatAriary(aujourdhui.unitPrice)} — non appliqué, la ligne garde son prix`}</small>
        )}
        {nonPropose && (
          <small className="is-danger">
            ce tarif n’est plus proposé : choisissez un autre tarif ou le tarif du client, sinon le bon sera refusé
          </small>
        )}
      </span>
      <span className="order-tariff__price">
        <b>
          <Num>{nonPropose ? '—' : formatAriary(unitPrice)}</Num>
        </b>
        {!nonPropose && discount > 0 && <Num className="is-success">{`−${discount}%`}</Num>}
        <small>
          <Num>{nonPropose ? '—' : formatAriary(quantity * unitPrice)}</Num>
        </small>
      </span>
    </button>
  );
}

const ClientTariff = ({ name }: { name: string | null }) =>
  name ? (
    <>
      Tarif du client (<Name>{name}</Name>)
    </>
  ) : (
    'Tarif du client (prix de base)'
  );

/** On a line that has a tariff of its own. */
export const BadgeTarifLigne = ({ name }: { name: string | null | undefined }) => (
  <span className="chip chip--info" title="Tarif choisi pour cette ligne, à la place de celui du client">
    <span>Tarif : </span>
    <Name>{name?.trim() || '—'}</Name>
  </span>
);
