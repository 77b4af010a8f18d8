import { useState } from 'react';
import { messageErreurEcriture } from '../../journal/sendRequest';
import { useGuardedSend } from '../../journal/useGuardedSend';
import { SmallButton } from '../../kit/Button';
import { EmptyState } from '../../kit/EmptyState';
import { SearchField } from '../../kit/fields/SearchField';
import { formatAriary, formatDateCourte } from '../../kit/formats';
import { felt } from '../../kit/gestures';
import { ListCard } from '../../kit/lists/ListCard';
import { Note } from '../../kit/Note';
import { Name, Num } from '../../kit/Num';
import { useRead } from '../../kit/reads/useRead';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import { platform } from '../../link/platform';
import { IndicateurChargement } from '../../shell/IndicateurChargement';
import { SlipSubject } from '../../slips/SlipSubject';
import { lignesDocument } from '../../slips/slipRecord';
import { attachNote, type PendingNote, readPendingNotes } from './deliveryNotes';
import type { SlipChangeSheetProps } from './slipChange';

const NOTES_WITHOUT_SEARCH = 3;
/** So that the note is seen to leave the list. */
const CLOSE_AFTER_MS = 600;

/** Puts one of the customer's delivery notes on his slip. */
export function AddBlSheet({ slip, onSuccess, onDoubt, onClose }: SlipChangeSheetProps) {
  const { busy, alert, send, close } = useGuardedSend(onClose, onDoubt);
  const read = useRead({
    of: `${slip.id} ${slip.updatedAt}`,
    read: () => readPendingNotes(slip),
    failure: 'Erreur de chargement',
  });
  const notes = read.data ?? [];
  const [search, setSearch] = useState('');
  const [chosenId, setChosenId] = useState<string>();
  const [attachedId, setAttachedId] = useState<string>();

  const attach = (note: PendingNote) => {
    setChosenId(note.id);
    send(
      async (press) => {
        await felt(attachNote(press, slip.id, note.id));
        setAttachedId(note.id);
        // The rows stay disabled until the sheet has gone: they move up under the finger.
        await new Promise<void>((resolve) => void platform.after(CLOSE_AFTER_MS, resolve));
        onSuccess();
        press.close();
      },
      {
        choice: note.id,
        failureText: (error) => messageErreurEcriture(error, "Erreur lors de l'ajout du BL"),
      },
    );
  };

  const query = search.trim().toLowerCase();
  const shown = notes.filter(
    ({ id, number }) => id !== attachedId && [number, id].some((text) => text?.toLowerCase().includes(query)),
  );
  return (
    <BottomSheet
      onClose={close}
      title="Ajouter un BL au bordereau"
      initialHeightPct={90}
      alerte={alert}
      header={
        notes.length > NOTES_WITHOUT_SEARCH && <SearchField value={search} onChange={setSearch} placeholder="N° BL…" />
      }
    >
      <SlipSubject slip={slip}>{' · sélectionnez un BL en attente de facturation'}</SlipSubject>
      {read.loading ? (
        <IndicateurChargement />
      ) : read.error && notes.length === 0 ? (
        <Note tone="error" text={read.error} />
      ) : shown.length > 0 ? (
        <div className="list">
          {shown.map((note) => (
            <NoteCard
              key={note.id}
              note={note}
              busy={busy && note.id === chosenId}
              disabled={busy}
              onAttach={() => attach(note)}
            />
          ))}
        </div>
      ) : query ? (
        <EmptyState icon="search" title="Aucun BL ne correspond" message="Essayez un autre terme." />
      ) : (
        <EmptyState
          icon="deliveries"
          title="Aucun BL disponible"
          message="Tous les bons de livraison de ce client sont déjà facturés."
        />
      )}
    </BottomSheet>
  );
}

interface NoteCardProps {
  note: PendingNote;
  busy: boolean;
  disabled: boolean;
  onAttach: () => void;
}

function NoteCard({ note, busy, disabled, onAttach }: NoteCardProps) {
  const { number, id, date, totalAmount } = note;
  const articles = lignesDocument(note).filter(({ type }) => !type || type === 'product').length;
  return (
    <ListCard
      title={
        <>
          {'BL '}
          <Name>{number || id}</Name>
        </>
      }
      titleRight={<Num>{formatAriary(totalAmount)}</Num>}
      footer={
        <>
          <span className="is-soft">
            <Num>{formatDateCourte(date)}</Num>
            {articles > 1 ? ` · ${articles} articles` : ` · ${articles} article`}
          </span>
          <SmallButton icon="add" busy={busy} disabled={disabled} onClick={onAttach}>
            Ajouter
          </SmallButton>
        </>
      }
    />
  );
}
