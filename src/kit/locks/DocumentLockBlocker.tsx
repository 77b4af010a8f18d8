import { type ReactNode, useRef } from 'react';
import { createPortal } from 'react-dom';
import { formatHeure } from '../formats';
import { Icon } from '../icons';
import { Note } from '../Note';
import { Name } from '../Num';
import { BottomSheet } from '../sheets/BottomSheet';
import { Layer } from '../sheets/layer';
import { formVisibility, isBlocked, type LockHolder, MSG_LOCKED, type Reread, useDocumentLock } from './locks';
import './DocumentLockBlocker.css';

export interface DocumentLockBlockerProps {
  /** The kind of record: "client", "order", "settlement"… */
  docType: string;
  /** Without an id (a record not saved yet) nothing is locked. */
  docId?: string | null;
  /** The user closes the blocking sheet: the page closes the editor. Exactly false refuses. */
  onBlocked: () => unknown;
  /** Names the record: <>Caisse <Name>{treasury.name}</Name></>. */
  title?: ReactNode;
  phrases?: { ouvertPar?: string; sur?: string; conseil?: string };
  /** What became of the editor's own send, for a lock that is lost meanwhile. */
  issue?: string;
  /**
   * Reads the record again into the page and says whether it changed. With it, a form that waited for another
   * station never saves an old copy over that station's work.
   */
  relire?: Reread;
  children: ReactNode;
}

/** Holds the lock of a record while the editor inside shows, and stands in its way while another station has it. */
export function DocumentLockBlocker({ docType, docId, relire, children, ...sheet }: DocumentLockBlockerProps) {
  const { touch, ...lock } = useDocumentLock(docType, docId, relire);
  const blocked = isBlocked(lock);
  const form = formVisibility(lock);
  return (
    <>
      {/* The touches in the editor's sheets pass here too, wherever the sheets are drawn. */}
      <div className="lock__editor" onPointerDownCapture={touch} onInputCapture={touch}>
        {form !== 'absent' && children}
      </div>
      {form === 'masque' && <EditorCover />}
      {lock.sansVerrou && !blocked && <NoLockNotice />}
      {blocked && <LockSheet perdu={lock.perdu === true} by={lock.lockedBy ?? {}} {...sheet} />}
    </>
  );
}

/** Hides an editor that must keep what was typed. Its sheets draw in layers of their own: only a layer covers them. */
function EditorCover() {
  const cover = useRef<HTMLDivElement>(null);
  return (
    <Layer level="sheet" focus={cover}>
      <div ref={cover} className="lock__cover" tabIndex={-1} />
    </Layer>
  );
}

function NoLockNotice() {
  return createPortal(
    <div className="banner lock__notice" role="status">
      <Icon name="offline" size={16} />
      <span>Modification sans verrou (serveur injoignable)</span>
    </div>,
    document.body,
  );
}

interface LockSheetProps extends Pick<DocumentLockBlockerProps, 'onBlocked' | 'title' | 'phrases' | 'issue'> {
  perdu: boolean;
  by: LockHolder;
}

function LockSheet({ perdu, by, onBlocked, title, phrases = {}, issue }: LockSheetProps) {
  const { ouvertPar = 'Ce document est ouvert par', sur = 'sur', conseil = MSG_LOCKED } = phrases;
  const holder = by.userName || by.stationName;
  const since = formatHeure(by.lockedAt);
  return (
    <BottomSheet
      onClose={onBlocked}
      initialHeightPct={perdu ? 65 : 55}
      title={
        <span className="lock">
          <span className="tile tile--warning">
            <Icon name="lock" />
          </span>
          <span className="lock__text">
            {perdu ? 'Verrou perdu' : 'Document verrouillé'}
            <span className="lock__sub">
              {perdu ? 'Lecture seule — document pris par un autre poste' : 'Accès refusé — document ouvert ailleurs'}
            </span>
          </span>
          <button type="button" className="icon-button" aria-label="Fermer" onClick={() => void onBlocked()}>
            <Icon name="close" />
          </button>
        </span>
      }
      footer={
        <button type="button" className="button button--main" onClick={() => void onBlocked()}>
          Fermer
        </button>
      }
    >
      {title && <p className="card__title">{title}</p>}
      {perdu && issue && <Note tone="error" className="lock__issue" text={issue} />}
      <p>
        {ouvertPar} <strong>{holder ? <Name>{holder}</Name> : 'un autre poste'}</strong>
        {by.userName && by.stationName && (
          <>
            {' '}
            {sur}{' '}
            <strong>
              <Name>{by.stationName}</Name>
            </strong>
          </>
        )}
        {since && (
          <>
            {' depuis '}
            <strong>{since}</strong>
          </>
        )}
        .
      </p>
      <p className="note note--warning">
        {perdu
          ? 'Verrou perdu : un autre poste a ouvert ce document pendant votre modification. Pour ne pas écraser son travail, fermez cette fenêtre puis rouvrez-la.'
          : conseil}
      </p>
    </BottomSheet>
  );
}
