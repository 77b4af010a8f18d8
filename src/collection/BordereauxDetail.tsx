import { useMemo, useState } from 'react';
import { useParams } from 'react-router';
import { EmptyState } from '../kit/EmptyState';
import { messageErreurAvecConseil, nettoyerMessage } from '../kit/erreurLecture';
import { useGo } from '../kit/go';
import { Note, NoteButton } from '../kit/Note';
import { useReloadOnReconnect } from '../kit/online';
import { PageHeader } from '../kit/PageHeader';
import { IndicateurChargement } from '../shell/IndicateurChargement';
import type { SettlementSlip } from '../slips/slipRecord';
import { msgRegleIllisible } from '../slips/splitRuleSetting';
import { SlipCommands } from './SlipCommands';
import { SlipContent } from './SlipContent';
import { slipFigures } from './slipFigures';
import type { RemainderNotice } from './solderPetitReste';
import { useSlip } from './useSlip';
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
        <OneSlip {...reading} slip={slip} />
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

function OneSlip({ slip, incomplete, loading, failure, read }: ReturnType<typeof useSlip> & { slip: SettlementSlip }) {
  const { since, failure: ruleFailure, retry } = useSplitRule();
  const figures = useMemo(() => (incomplete ? {} : slipFigures(slip, since)), [slip, incomplete, since]);
  const [notice, setNotice] = useState<RemainderNotice>();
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
        {failure && (
          <Note
            tone="error"
            icon={loading ? 'waiting' : undefined}
            text={`Actualisation impossible (${nettoyerMessage(failure.message)}) : la fiche affichée peut être en retard.`}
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
        isOld={failure !== undefined}
        read={read}
        onNotice={setNotice}
      />
    </>
  );
}
