import { useState } from 'react';
import { useSheetWrite, type WritingSheet } from '../../journal/useSheetWrite';
import { Button, SmallButton } from '../../kit/Button';
import { toNumber } from '../../kit/cents';
import { AmountInput } from '../../kit/fields/AmountInput';
import { ajouterArrondi } from '../../kit/fields/amount';
import { formatAriary } from '../../kit/formats';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { TotalLine } from '../../kit/TotalLine';
import type { Treasury } from '../treasuryRecord';
import { checkBalance, openTreasury } from '../treasuryWrites';
import { useSessionToChange } from './useSessionToChange';

interface OpenTreasurySheetProps extends WritingSheet {
  treasury: Treasury;
  /** Reads the cash box onto the screen again. */
  relire: () => Promise<Treasury | null>;
}

const HIGHEST_BALANCE = 999_000_000;
const USUAL_FUNDS = [0, 50_000, 100_000, 200_000, 500_000];

/** Starts a session of a cash box with the money that lies in it. */
export function OpenTreasurySheet({ treasury: read, relire, ...sheet }: OpenTreasurySheetProps) {
  const treasury = useSessionToChange(read);
  const failure = "Erreur lors de l'ouverture";
  const { busy, alert, showAlert, close, write } = useSheetWrite({ ...sheet, failure });
  /** Nothing until the user says something: an empty field is a fund of 0 too. */
  const [fund, setFund] = useState<number | ''>();
  // What came back from a closing whose transfer was refused stays in the cash box.
  const leftover = toNumber(treasury.balance);
  const total = leftover + Number(fund ?? 0);

  const enter = (typed: number | '') => {
    const isTooHigh = leftover + Number(typed) > HIGHEST_BALANCE;
    showAlert(isTooHigh ? `Montant trop élevé (max ${formatAriary(HIGHEST_BALANCE)})` : undefined);
    setFund(isTooHigh ? (fund ?? '') : typed);
  };
  const open = () =>
    write(total, async (press) => {
      await checkBalance(treasury, relire);
      return press.isOpen() && openTreasury(press, treasury, ajouterArrondi(leftover, Number(fund ?? 0)));
    });

  return (
    <BottomSheet
      onClose={close}
      title="Ouvrir la caisse"
      initialHeightPct={leftover > 0 ? 88 : 62}
      alerte={alert}
      footer={
        <Button
          look="main"
          tone="success"
          icon="open-treasury"
          busy={busy}
          disabled={total < 0 || total > HIGHEST_BALANCE || (fund === undefined && leftover <= 0)}
          onClick={open}
        >
          {busy ? (
            'Ouverture…'
          ) : (
            <>
              Ouvrir avec <Num>{formatAriary(total)}</Num>
            </>
          )}
        </Button>
      }
    >
      <div className="subject">
        <p className="subject__name clamp-2">
          <Name>{treasury.name}</Name>
        </p>
        <p className="subject__line">Vous allez ouvrir cette caisse pour démarrer une session.</p>
      </div>
      {leftover > 0 && (
        <Note
          tone="info"
          icon="treasury"
          title={
            <>
              Solde récupéré <Num>{formatAriary(leftover)}</Num>
            </>
          }
          text={
            <>
              Fonds revenus en caisse suite à un transfert de clôture annulé ou rejeté. Ce montant sera{' '}
              <strong>conservé</strong> et ajouté au fond que vous saisissez ci-dessous.
            </>
          }
        />
      )}
      <AmountInput
        label={leftover > 0 ? 'Apport supplémentaire' : 'Fond de caisse initial'}
        help={
          leftover > 0
            ? 'Montant supplémentaire que vous apportez. Peut être 0 si vous reprenez seulement le solde récupéré.'
            : "Montant en espèces présent dans la caisse au moment de l'ouverture."
        }
        value={fund ?? ''}
        onChange={enter}
        autoFocus
      />
      {leftover > 0 && (
        <TotalLine label="Solde d'ouverture">
          <Num>{formatAriary(total)}</Num>
        </TotalLine>
      )}
      <div className="chips">
        {USUAL_FUNDS.map((amount) => (
          <SmallButton key={amount} pressed={fund === amount} onClick={() => setFund(amount)}>
            <Num>{formatAriary(amount)}</Num>
          </SmallButton>
        ))}
      </div>
    </BottomSheet>
  );
}
