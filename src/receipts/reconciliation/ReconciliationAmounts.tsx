import { SmallButton } from '../../kit/Button';
import { AmountInput } from '../../kit/fields/AmountInput';
import { formatMontant } from '../../kit/fields/amount';
import { formatDateCourte, formatAriaryCentimes as money } from '../../kit/formats';
import { Note } from '../../kit/Note';
import { Num } from '../../kit/Num';
import { MSG_LECTURE_REGLAGE } from '../../slips/restesArrondi';
import type { SlipPart } from '../../slips/slipParts';
import type { CandidateSlip, TypedAmounts } from './reconciliationFigures';
import type { ReconciliationForm, Settlement } from './reconciliationForm';

interface ReconciliationAmountsProps {
  slip: CandidateSlip;
  form: ReconciliationForm;
  typed: TypedAmounts;
  onEnter: (part: SlipPart, typed: number | '') => void;
  /** Another slip is wanted. */
  onChange: () => void;
}

/** The chosen slip, and what of the receipt goes on each of its parts. */
export function ReconciliationAmounts({ slip, form, typed, onEnter, onChange }: ReconciliationAmountsProps) {
  const { due, max, settlement, warning } = form;
  return (
    <>
      <Note
        tone="info"
        icon="slips"
        title={`Bordereau ${slip.number || slip.id} · ${formatDateCourte(slip.date)}`}
        text={
          <>
            Solde NU <Num>{money(due.product)}</Num>
            {' · '}
            <span>
              Solde Emb <Num>{money(due.packaging)}</Num>
            </span>
          </>
        }
      >
        <SmallButton onClick={onChange}>Changer de bordereau</SmallButton>
      </Note>
      {settlement ? (
        <RoundedSettlement settlement={settlement} remainder={form.remainder} />
      ) : (
        <>
          <Note
            icon="split"
            text="Ventilation automatique : modifiez un poste, l'autre s'ajuste seul selon la disponibilité (pas de saisie manuelle des deux)."
          />
          <AmountInput
            label={<Limited name="NU (Marchandise) — max" max={max.product} />}
            placeholder={formatMontant(max.product)}
            value={typed.product}
            onChange={(entered) => onEnter('product', entered)}
          />
          <AmountInput
            label={<Limited name="Emballage (Consigne) — max" max={max.packaging} />}
            placeholder={formatMontant(max.packaging)}
            value={typed.packaging}
            onChange={(entered) => onEnter('packaging', entered)}
          />
          <Outcome form={form} />
        </>
      )}
      {warning && <Note tone="warning" text={warning} />}
    </>
  );
}

const Limited = ({ name, max }: { name: string; max: number }) => (
  <>
    {name}
    <span className="keep-case">
      <Num>{money(max)}</Num>
    </span>
  </>
);

function Outcome({ form: { total, rest, waiting, refusal, restNote } }: { form: ReconciliationForm }) {
  return (
    <>
      <dl className="facts">
        <div>
          <dt>Total à rapprocher</dt>
          <dd>
            <Num>{money(total)}</Num>
          </dd>
        </div>
        <div className={rest > 0 ? 'is-warning' : undefined}>
          <dt>Reliquat après rapprochement</dt>
          <dd>
            <Num>{money(rest)}</Num>
          </dd>
        </div>
      </dl>
      {waiting && <Note icon="waiting" text={MSG_LECTURE_REGLAGE} />}
      {refusal && <Note tone="error" text={refusal} />}
      {restNote && <Note text={restNote} />}
    </>
  );
}

function RoundedSettlement({ settlement, remainder }: { settlement: Settlement; remainder: number }) {
  const { title, rounding, explanation, hint } = settlement;
  return (
    <Note
      tone="info"
      icon="rounding"
      title={title}
      text={
        <div className="reconcile__settlement">
          <dl className="facts">
            <div>
              <dt>Total réglé (caisse)</dt>
              <dd>
                <Num>{money(remainder)}</Num>
              </dd>
            </div>
            <div>
              <dt>{rounding.label}</dt>
              <dd>
                <Num>{rounding.value}</Num>
              </dd>
            </div>
          </dl>
          <p>{explanation}</p>
          {hint && <p>{hint}</p>}
        </div>
      }
    />
  );
}
