import { useMemo, useState } from 'react';
import { useParams } from 'react-router';
import { EmptyState } from '../kit/EmptyState';
import { useGo } from '../kit/go';
import { Note, NoteButton } from '../kit/Note';
import { useReloadOnReconnect } from '../kit/online';
import { PageHeader } from '../kit/PageHeader';
import { messageErreurAvecConseil, nettoyerMessage } from '../kit/reads/erreurLecture';
import { IndicateurChargement } from '../shell/IndicateurChargement';
import { RecordedNote } from '../slips/RecordedNote';
import { sayOldSlip } from '../slips/readWholeSlip';
import { useRecordedTexts } from '../slips/recordedSinceRead';
import { computeSlipBalancesByRule } from '../slips/slipBalances';
import { slipPackagingAggregates } from '../slips/slipCalculations';
import type { SettlementSlip } from '../slips/slipRecord';
import { msgRegleIllisible } from '../slips/splitRuleSetting';
import { type SlipReading, useSlip } from '../slips/useSlip';
import { useSplitRule } from '../slips/useSplitRule';
import { useDisputeRequest } from './changes/useDisputeRequest';
import { SlipCommands } from './SlipCommands';
import { SlipContent } from './SlipContent';
import { slipFigures } from './slipFigures';
import type { OpenSheet } from './slipSheets';
import type { RemainderNotice } from './solderPetitReste';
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
  const aggregates = useMemo(() => slipPackagingAggregates(slip), [slip]);
  const [open, setOpen] = useState<OpenSheet>();
  const [notice, setNotice] = useState<RemainderNotice>();
  const request = useDisputeRequest(slip, setOpen);
  const recorded = useRecordedTexts(slip.id);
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
        {request.refusal && (
          <Note
            tone="warning"
            role="alert"
            text={request.refusal}
            button={<NoteButton action={request.forget}>OK</NoteButton>}
          />
        )}
        <RecordedNote {...recorded} />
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
        <SlipContent slip={slip} incomplete={incomplete} figures={figures} aggregates={aggregates} onOpen={setOpen} />
      </div>
      <SlipCommands
        slip={slip}
        balance={figures.final}
        balanceOf={(fresh) => computeSlipBalancesByRule(fresh, since)}
        aggregates={aggregates}
        reading={reading}
        rule1368={figures.corrected === false}
        open={open}
        onOpen={setOpen}
        onNotice={setNotice}
      />
    </>
  );
}
