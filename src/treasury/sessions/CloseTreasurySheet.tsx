import { type Ref, useRef, useState } from 'react';
import { useSheetWrite, type WritingSheet } from '../../journal/useSheetWrite';
import { Button } from '../../kit/Button';
import { Chip } from '../../kit/Chip';
import { toNumber } from '../../kit/cents';
import { AmountInput } from '../../kit/fields/AmountInput';
import { formatMontant } from '../../kit/fields/amount';
import { formatAriary } from '../../kit/formats';
import { onTap } from '../../kit/gestures';
import { Icon } from '../../kit/icons';
import { TabBar } from '../../kit/lists/TabBar';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { useConfirm } from '../../kit/sheets/ConfirmProvider';
import { TotalLine } from '../../kit/TotalLine';
import { DestinationField } from '../DestinationField';
import { TreasuryPrintSheet } from '../TreasuryMenus';
import { type Treasury, treasuryType } from '../treasuryRecord';
import { checkBalance, closeTreasury } from '../treasuryWrites';
import { BanknoteCount, useBanknotes } from './BanknoteCount';
import { closingRequest, countedBanknotes, countedTotal } from './banknotes';
import { printClosingPreview, type TicketPaper } from './printSession';
import { balanceGap } from './session';
import { useSessionToChange } from './useSessionToChange';
import './CloseTreasurySheet.css';

interface CloseTreasurySheetProps extends WritingSheet {
  treasury: Treasury;
  /** Where the money may go. */
  transferTargets: readonly Treasury[];
  /** Reads the treasury onto the screen again; null when it cannot. */
  relire: () => Promise<Treasury | null>;
}

/** Ends the session of a cash box: the money that is found in it goes to another one. */
export function CloseTreasurySheet({ treasury: read, transferTargets, relire, ...sheet }: CloseTreasurySheetProps) {
  const treasury = useSessionToChange(read);
  const { id, name, currency } = treasury;
  const failure = 'Erreur lors de la clôture';
  const { busy, alert, showAlert, close, write } = useSheetWrite({ ...sheet, failure });

  const isCash = (treasury.type || 'cash') === 'cash';
  const [mode, setMode] = useState<'amount' | 'billetage'>(isCash ? 'billetage' : 'amount');
  const [typed, setTyped] = useState<number | ''>('');
  const banknotes = useBanknotes(isCash);
  const [destinationId, setDestinationId] = useState('');
  const [isPrinting, setPrinting] = useState<'choosing' | 'preparing'>();

  const isCounted = mode === 'billetage';
  const found = isCounted ? countedTotal(banknotes.rows, banknotes.counts) : Number(typed);
  const expected = toNumber(treasury.balance);
  const hasFunds = found > 0;
  // One that was chosen may have been closed since.
  const destination = transferTargets.find((target) => target.id === destinationId);
  const destinationSection = useRef<HTMLElement>(null);
  const lacksDestination = hasFunds && !destination;
  const hasTargets = transferTargets.length > 0;
  const isTyped = isCounted || typed !== '';
  const missing = whatIsMissing({ isTyped, isDebt: found < 0, lacksDestination, hasTargets });
  // A cash box whose banknotes nobody has counted is not closed as empty by one wrong tap. Less than 1 Ar stays in one that was
  // emptied.
  const losesAll = isCounted && !hasFunds && expected >= 1;

  const confirm = useConfirm();
  const record = async () => {
    if (losesAll) {
      const isSure = await confirm({
        title: 'Clôturer la caisse',
        message: (
          <>
            <TotalLine label="Solde">
              <Num>{formatAriary(expected)}</Num>
            </TotalLine>
            <TotalLine label="Total compté">
              <Num>{formatAriary(found)}</Num>
            </TotalLine>
            <p>
              <Gap amount={balanceGap(found, expected)} />
            </p>
          </>
        ),
        danger: true,
        confirmLabel: 'Clôturer',
      });
      if (!isSure) return;
    }
    const request = closingRequest(id, isCounted ? banknotes : found, destination?.id);
    write(request, async (press) => {
      await checkBalance(treasury, relire);
      return press.isOpen() && closeTreasury(press, treasury, request);
    });
  };
  const print = async (paper: TicketPaper) => {
    setPrinting('preparing');
    const denominations = isCounted ? countedBanknotes(banknotes.rows, banknotes.counts, currency) : undefined;
    await printClosingPreview(treasury, { actualBalance: found, denominations }, paper);
    setPrinting(undefined);
  };

  return (
    <BottomSheet
      onClose={close}
      title="Clôturer la caisse"
      initialHeightPct={92}
      alerte={alert}
      footer={
        <>
          {isTyped && (
            <div className="count-total">
              <TotalLine label={isCounted ? 'Total compté' : 'Solde réel'}>
                <Num>{formatAriary(found)}</Num>
              </TotalLine>
              {(hasFunds || !isCounted) && <Gap amount={balanceGap(found, expected)} />}
            </div>
          )}
          <Button look="main" icon="close-treasury" busy={busy} disabled={missing !== undefined} onClick={record}>
            {busy ? (
              'Clôture…'
            ) : (
              <>
                Clôturer <Num>({formatAriary(found)})</Num>
              </>
            )}
          </Button>
          {missing &&
            !busy &&
            (lacksDestination && hasTargets ? (
              // The banknotes fill the screen: the field is far from the button that waits for it.
              <button
                type="button"
                className="field__help closing-hint"
                onClick={() => destinationSection.current?.scrollIntoView({ block: 'center' })}
              >
                {missing}
              </button>
            ) : (
              <p className="field__help">{missing}</p>
            ))}
        </>
      }
    >
      <div className="subject">
        <p className="subject__name clamp-2">
          <Name>{name}</Name>
        </p>
        <p className="subject__line">
          <span>{treasuryType(treasury).label}</span> · <span>Solde : </span>
          <Num>{formatAriary(expected)}</Num>
        </p>
      </div>
      {isCash && (
        <TabBar
          label="Solde réel"
          options={[
            { value: 'amount', label: 'Saisie directe' },
            { value: 'billetage', label: 'Billetage' },
          ]}
          value={mode}
          onChange={setMode}
        />
      )}
      {isCounted ? (
        <BanknoteCount {...banknotes} currency={currency} />
      ) : (
        <AmountInput
          label="Solde réel constaté"
          value={typed}
          onChange={(amount) => {
            showAlert();
            setTyped(amount);
          }}
          placeholder={formatMontant(expected)}
          action={{
            label: (
              <>
                Utiliser le solde théorique : <Num>{formatAriary(expected)}</Num>
              </>
            ),
            onClick: () => setTyped(Math.round(expected)),
          }}
          autoFocus
        />
      )}
      {hasFunds && hasTargets && (
        <Destination
          ref={destinationSection}
          targets={transferTargets}
          chosen={destination}
          onChoose={setDestinationId}
        />
      )}
      {hasFunds && !hasTargets && <NoDestination />}
      {hasFunds && (
        <Button icon="print" busy={isPrinting === 'preparing'} disabled={busy} onClick={() => setPrinting('choosing')}>
          {isPrinting === 'preparing' ? 'Préparation…' : 'Aperçu / Imprimer la fiche'}
        </Button>
      )}
      {isPrinting === 'choosing' && (
        <TreasuryPrintSheet
          title="Format d'impression"
          text="Aperçu de la fiche de recette avec les valeurs actuelles (avant validation)."
          onPrint={print}
          onClose={() => setPrinting(undefined)}
        />
      )}
    </BottomSheet>
  );
}

/** What the user has to do before he can close, if anything. */
function whatIsMissing(closing: { isTyped: boolean; isDebt: boolean; lacksDestination: boolean; hasTargets: boolean }) {
  if (!closing.isTyped) return 'Saisis le solde réel pour clôturer';
  if (closing.isDebt) return 'Vérifie les informations';
  if (!closing.lacksDestination) return undefined;
  return closing.hasTargets ? 'Sélectionne une caisse destinataire' : 'Aucune caisse destinataire disponible';
}

/** Above 0 there is more money than there should be. */
function Gap({ amount }: { amount: number }) {
  const shown = <Num>{formatAriary(amount)}</Num>;
  if (amount === 0) return <Chip tone="success">✓ Comptage exact {shown}</Chip>;
  if (amount < 0) return <Chip tone="danger">↓ Manque {shown}</Chip>;
  return (
    <Chip tone="warning">
      ↑ Excédent <Num>+{formatAriary(amount)}</Num>
    </Chip>
  );
}

interface DestinationProps {
  ref: Ref<HTMLElement>;
  targets: readonly Treasury[];
  chosen: Treasury | undefined;
  onChoose: (id: string) => void;
}

/** Where the money of the closed cash box goes. */
function Destination({ ref, targets, chosen, onChoose }: DestinationProps) {
  const [isUnfolded, setUnfolded] = useState(true);
  return (
    <section ref={ref} className="stack">
      <button
        type="button"
        className="card__head unfold tap"
        aria-expanded={isUnfolded}
        onClick={onTap(() => setUnfolded(!isUnfolded), 8)}
      >
        <Icon name="transfer" />
        <span className="card__title">Transférer le solde vers une autre caisse</span>
        <Icon name={isUnfolded ? 'fold' : 'unfold'} />
      </button>
      {isUnfolded && (
        <>
          <p className="is-soft">Crée un transfert en attente. Le destinataire devra le valider.</p>
          <DestinationField
            label="Caisse destinataire"
            placeholder="⚠ Sélectionner une caisse (obligatoire)"
            title="Caisse destinataire (transfert)"
            targets={targets}
            chosen={chosen}
            onChoose={onChoose}
            error={!chosen}
          />
        </>
      )}
      {!chosen && (
        <Note
          tone="warning"
          title="Caisse avec solde > 0 :"
          text="sélectionnez une caisse destinataire pour transférer les fonds. Sans transfert, la traçabilité du solde est perdue (drift BDD)."
        />
      )}
    </section>
  );
}

const NoDestination = () => (
  <Note
    tone="warning"
    title="Aucune caisse ouverte disponible"
    text={
      <>
        Pour clôturer une caisse avec solde, le système doit savoir où transférer les fonds. Tu peux :
        <ul className="points">
          <li>Demander à un collègue d'ouvrir sa caisse</li>
          <li>Ouvrir une autre caisse (Dépôt / Banque) toi-même</li>
          <li>Annuler la clôture si tout va bien</li>
        </ul>
      </>
    }
  />
);
