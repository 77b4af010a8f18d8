import { useState } from 'react';
import type { SaisieEnDoute } from '../../journal/BandeauSaisieEnDoute';
import type { WritingSheet } from '../../journal/useSheetWrite';
import { Button } from '../../kit/Button';
import { toNumber } from '../../kit/cents';
import { localDayKey } from '../../kit/days';
import { AmountInput } from '../../kit/fields/AmountInput';
import { Field } from '../../kit/fields/Field';
import { formatAriary, formatHeure } from '../../kit/formats';
import { Name, Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { age, platform } from '../../link/platform';
import type { Treasury } from '../treasuryRecord';
import { atMostBalance, CASH_MOVEMENT, type CashMovementEntry, cashMovementEntry } from './cashEntries';
import { EarlierCashEntry } from './EarlierCashEntry';
import { useCashEntrySend } from './useCashEntrySend';
import { useSaisieEnDoute } from './useSaisieEnDoute';

const SIDES = {
  in: {
    verb: 'Encaisser',
    again: 'Encaisser AUSSI',
    icon: 'add',
    tone: 'success',
    amount: 'Montant à encaisser',
    motive: 'Motif (provenance)',
    example: 'Ex : Apport gérant, vente cash…',
  },
  out: {
    verb: 'Décaisser',
    again: 'Décaisser AUSSI',
    icon: 'minus',
    tone: 'warning',
    amount: 'Montant à décaisser',
    motive: 'Motif (destination)',
    example: 'Ex : Achat fournitures, dépôt banque…',
  },
} as const;

interface TreasuryMovementSheetProps extends WritingSheet {
  treasury: Treasury;
  type: keyof typeof SIDES;
}

/** Records money that comes into a cash box, or leaves it, without another document. */
export function TreasuryMovementSheet({ treasury, type, ...sheet }: TreasuryMovementSheetProps) {
  const { verb, again, icon, tone, ...texts } = SIDES[type];
  const id = `${treasury.id}:${type}`;
  const doubt = useSaisieEnDoute(CASH_MOVEMENT, id, sheet.onSuccess);

  const [amount, setAmount] = useState<number | ''>('');
  const [motive, setMotive] = useState('');
  const [reference, setReference] = useState('');
  const [openedAt] = useState(() => localMinute(platform.now()));
  /** Nothing until the user chooses one. */
  const [chosenDate, setDate] = useState<string>();
  const date = chosenDate ?? dateInDoubt(doubt.saisie) ?? openedAt;
  const clear = () => {
    setAmount('');
    setMotive('');
    setReference('');
  };
  const refill = (entry: CashMovementEntry) => {
    setAmount(entry.amount || '');
    setMotive(entry.description ?? '');
    setReference(entry.reference ?? '');
    if (entry.dateIso) setDate(localMinute(Date.parse(entry.dateIso)));
  };

  const entry = cashMovementEntry({ treasuryId: treasury.id, type, amount: Number(amount), motive, reference, date });
  const { busy, alert, clearAlert, also, info, close, send } = useCashEntrySend({
    kind: CASH_MOVEMENT,
    id,
    doubt,
    entry,
    failure: "Erreur lors de l'enregistrement",
    onClear: clear,
    ...sheet,
  });

  const balance = type === 'out' ? toNumber(treasury.balance) : Number.POSITIVE_INFINITY;
  const isTooMuch = entry.amount > balance;
  const isFuture = Date.parse(entry.dateIso ?? '') > platform.now();
  return (
    <BottomSheet
      onClose={close}
      title={verb}
      initialHeightPct={88}
      alerte={alert}
      footer={
        <Button
          look="main"
          tone={tone}
          icon={icon}
          busy={busy}
          disabled={entry.amount <= 0 || !entry.description || isTooMuch || isFuture}
          onClick={send}
        >
          {busy ? (
            'Enregistrement…'
          ) : (
            <>
              {also ? again : verb} <Num>{formatAriary(entry.amount)}</Num>
            </>
          )}
        </Button>
      }
    >
      <EarlierCashEntry kind={CASH_MOVEMENT} doubt={doubt} info={info} onRefill={refill} />
      <div className="subject">
        <p className="subject__name clamp-2">
          <Name>{treasury.name}</Name>
        </p>
        <p className="subject__line">
          Solde actuel : <Num>{formatAriary(treasury.balance)}</Num>
        </p>
      </div>
      <div className={entry.amount > 0 ? `is-${tone}` : undefined}>
        <AmountInput
          label={texts.amount}
          value={amount}
          onChange={(typed) => {
            clearAlert();
            setAmount(atMostBalance(typed, balance));
          }}
          action={
            type === 'out' && balance > 0
              ? {
                  label: (
                    <>
                      Vider la caisse : <Num>{formatAriary(balance)}</Num>
                    </>
                  ),
                  onClick: () => setAmount(Math.floor(balance)),
                }
              : undefined
          }
          error={isTooMuch && '⚠ Solde insuffisant'}
          autoFocus
        />
      </div>
      <Field
        label={texts.motive}
        value={motive}
        onChange={setMotive}
        maxLength={120}
        placeholder={texts.example}
        help="Obligatoire — sera affiché dans l'historique de la caisse."
      />
      <Field
        label={
          <>
            Référence<span className="keep-case">(optionnel)</span>
          </>
        }
        value={reference}
        onChange={setReference}
        maxLength={60}
        placeholder="Ex : N° chèque, N° virement, BR-1234…"
      />
      <Field
        label="Date du mouvement"
        kind="datetime"
        value={date}
        onChange={setDate}
        max={localMinute(platform.now())}
        error={isFuture}
        help="Par défaut : maintenant. Modifiable pour rattraper un mouvement antérieur."
      />
    </BottomSheet>
  );
}

const RECENT_MS = 1_800_000;

/** The same entry sent again keeps its time, as long as nobody knows what became of the first send. */
function dateInDoubt(saisie: SaisieEnDoute<CashMovementEntry> | undefined): string | undefined {
  if (!saisie || saisie.etat === 'enregistree' || saisie.etat === 'absente') return undefined;
  const { contenu, envoyeLe } = saisie;
  return contenu.dateIso && age(Date.parse(envoyeLe)) <= RECENT_MS
    ? localMinute(Date.parse(contenu.dateIso))
    : undefined;
}

/** As a date and time field holds it. */
const localMinute = (instant: number): string =>
  `${localDayKey(new Date(instant))}T${formatHeure(new Date(instant).toISOString())}`;
