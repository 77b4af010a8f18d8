import { useState } from 'react';
import { useParams } from 'react-router';
import { Button } from '../../kit/Button';
import { EmptyState } from '../../kit/EmptyState';
import { ListSkeleton } from '../../kit/lists/ListSkeleton';
import { PullToRefresh } from '../../kit/lists/PullToRefresh';
import { Note, NoteButton } from '../../kit/Note';
import { PageHeader } from '../../kit/PageHeader';
import { isTrue } from '../../kit/reads/recordValues';
import { useRead } from '../../kit/reads/useRead';
import { EntryOnly } from '../EntryOnly';
import { useBackToList, useFicheEditing } from '../ficheEditing';
import { ReadFailure } from '../ReadFailure';
import { BreakageLineCard } from './BreakageLineCard';
import { readBreakageFiche } from './breakageEntry';
import { linesText, titreFicheCasse } from './breakageTexts';
import type { LigneCasse } from './casseApi';
import { EditeurCasse } from './EditeurCasse';
import { useBreakageCatalogue } from './useBreakageCatalogue';

/** One breakage fiche: what broke, how much of it, and who answers for it. */
export function CasseFiche() {
  const { id = '' } = useParams();
  return <BreakageFichePage key={id} id={id} />;
}

const NEW_LINE = 'nouvelle';

function BreakageFichePage({ id }: { id: string }) {
  const { catalogue, readCatalogue } = useBreakageCatalogue();
  const read = useRead({
    of: id,
    read: () => readBreakageFiche(id),
    accept: ({ fiche }) => void readCatalogue(fiche.scope),
  });
  const onBack = useBackToList('/casse');
  const { edited, edit, isSending, isInDoubt, onSend } = useFicheEditing();
  /** A line was sent, and the fiche shown may lack it. Who entered anything on it now would enter that line twice. */
  const [isOutdated, setOutdated] = useState(false);
  const readAgain = async () => {
    setOutdated(true);
    await read.refresh();
    setOutdated(false);
  };
  const go = (line?: string) => {
    if (isSending() || isOutdated) return;
    if (isInDoubt()) void readAgain();
    edit(line);
  };

  const { fiche, lines = [] } = read.data ?? {};
  const isValidated = fiche !== undefined && fiche.status !== 'draft';
  const inEditor = isOutdated || isValidated ? undefined : edited;
  const editor = (line?: LigneCasse) => (
    <EditeurCasse
      key={line?.id ?? NEW_LINE}
      fiche={fiche!}
      ligne={line}
      articles={catalogue.articles}
      employes={catalogue.employes}
      onFait={() => {
        edit();
        void readAgain();
      }}
      onAnnuler={go}
      onSend={onSend}
    />
  );
  return (
    <main className="page">
      <PageHeader
        title={fiche ? titreFicheCasse(fiche) : 'Casse'}
        subtitle={
          fiche && (
            <>
              <span>{isValidated ? 'Validée' : 'Brouillon'}</span> · <span>{linesText(lines.length)}</span>
            </>
          )
        }
        showBack
        onBack={onBack}
      />
      <EntryOnly />
      <PullToRefresh onRefresh={() => !isSending() && !isOutdated && read.refresh()} className="list">
        {catalogue.illisibles && read.error === null && !isValidated && (
          <Note
            tone="error"
            text="Articles ou employés illisibles : la saisie est impossible pour le moment."
            button={<NoteButton action={read.refresh}>Réessayer</NoteButton>}
          />
        )}
        {read.error !== null ? (
          <ReadFailure read={read} />
        ) : !fiche ? (
          <ListSkeleton />
        ) : (
          <>
            {lines.length === 0 && inEditor !== NEW_LINE && !isOutdated && (
              <EmptyState icon="breakage" title="Aucune ligne" message="Ajoutez une ligne de casse." />
            )}
            {lines.map((line) =>
              line.id === inEditor && isTrue(line.modifiable) ? (
                editor(line)
              ) : (
                <BreakageLineCard key={line.id} line={line} isValidated={isValidated} onOpen={go} />
              ),
            )}
            {inEditor === NEW_LINE && editor()}
            {isOutdated && <ListSkeleton rows={1} />}
          </>
        )}
      </PullToRefresh>
      {fiche && !isValidated && (
        <div className="page-foot">
          <Button
            look={inEditor ? undefined : 'main'}
            disabled={catalogue.illisibles}
            busy={isOutdated}
            onClick={() => go(NEW_LINE)}
          >
            Ajouter une ligne de casse
          </Button>
        </div>
      )}
    </main>
  );
}
