import { useMemo, useState } from 'react';
import { useParams } from 'react-router';
import { EmptyState } from '../kit/EmptyState';
import { messageErreurAvecConseil, nettoyerMessage } from '../kit/erreurLecture';
import { useGo } from '../kit/go';
import { Note, NoteButton } from '../kit/Note';
import { useReloadOnReconnect } from '../kit/online';
import { PageHeader } from '../kit/PageHeader';
import { IndicateurChargement } from '../shell/IndicateurChargement';
import { computeSlipBalancesByRule } from '../slips/slipBalances';
import type { SettlementSlip } from '../slips/slipRecord';
import { msgRegleIllisible } from '../slips/splitRuleSetting';
import { sayOldSlip } from './readWholeSlip';
import { useRecordedSinceRead } from './recordedSinceRead';
import { SlipCommands } from './SlipCommands';
import { SlipContent } from './SlipContent';
import { slipFigures } from './slipFigures';
import type { RemainderNotice } from './solderPetitReste';
import { type SlipReading, useSlip } from './useSlip';
import { useSplitRule } from './useSplitRule';
import './BordereauxDetail.css';

/** One customer's slip: what he owes, how that came about, and everything that can be done about it. */
export function BordereauxDetail() {
  const { id = '' } = useParams();
  return <SlipPage key={id} id={id} />;
}

function SlipPage({ id }: { id: string }) {
  const reading = useSlip(id);
  const { slip, loading, failure, read } = reading;
  const unread = !slip && !loading && failure !== undefined && !failure.introuvable;
  useReloadOnReconnect(unread, read);
  const go = useGo();
  return (
    <main className="page">
      <PageHeader title="Bordereau" subtitle={slip?.number} showBack variant="primary" />
      {slip ? (
        <OneSlip slip={slip} reading={reading} />
      ) : loading ? (
        <IndicateurChargement />
      ) : unread ? (
        <EmptyState
          variant="error"
          title="Fiche non chargée"
          message={messageErreurAvecConseil(failure.message, 'Vérifiez la connexion.')}
          action={{ label: 'Réessayer', onClick: read }}
        />
      ) : (
        <EmptyState
          variant="error"
          title="Bordereau introuvable"
          message="Il a peut-être été supprimé ou fusionné. Retournez à la liste des bordereaux."
          action={{ label: 'Retour aux bordereaux', onClick: () => go('/bordereaux') }}
        />
      )}
    </main>
  );
}

function OneSlip({ slip, reading }: { slip: SettlementSlip; reading: SlipReading }) {
  const { incomplete, loading, failure, read } = reading;
  const { since, failure: ruleFailure, retry } = useSplitRule();
  const figures = useMemo(() => (incomplete ? {} : slipFigures(slip, since)), [slip, incomplete, since]);
  const [notice, setNotice] = useState<RemainderNotice>();
  const recorded = useRecordedSinceRead(slip.id).filter(({ text }) => text);
  return (
    <>
      <div className="scroll scroll--action stack">
        {notice && (
          <Note
            tone={notice.ton === 'succes' ? 'success' : 'warning'}
            text={notice.texte}
            button={<NoteButton action={() => setNotice(undefined)}>OK</NoteButton>}
          />
        )}
        {recorded.length > 0 && (
          <Note
            tone="success"
            text={recorded.map(({ text }, idx) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two payments may be of one amount
              <p key={idx}>{text}</p>
            ))}
          />
        )}
        {failure && (
          <Note
            tone="error"
            icon={loading ? 'waiting' : undefined}
            text={incomplete ? `Solde non calculé (${nettoyerMessage(failure.message)}).` : sayOldSlip(failure.message)}
            button={<NoteButton action={read}>Réessayer</NoteButton>}
          />
        )}
        {ruleFailure && (
          <Note
            tone="error"
            text={msgRegleIllisible(ruleFailure)}
            button={<NoteButton action={retry}>Réessayer</NoteButton>}
          />
        )}
        <SlipContent slip={slip} incomplete={incomplete} figures={figures} />
      </div>
      <SlipCommands
        slip={slip}
        balance={figures.final}
        balanceOf={(fresh) => computeSlipBalancesByRule(fresh, since)}
        reading={reading}
        onNotice={setNotice}
      />
    </>
  );
}
