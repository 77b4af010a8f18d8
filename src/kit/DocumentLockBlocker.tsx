import { type ReactNode, useRef } from 'react';
import { createPortal } from 'react-dom';
import { BottomSheet } from './BottomSheet';
import { Couche } from './couche';
import { formatHeure } from './formats';
import { Icone } from './icones';
import { Note } from './Note';
import { estBloque, type LockHolder, placeDuFormulaire, type Relire, useDocumentLock } from './verrous';
import './DocumentLockBlocker.css';

export interface DocumentLockBlockerProps {
  /** The kind of record: "client", "order", "settlement"… */
  docType: string;
  /** Without an id (a record not saved yet) nothing is locked. */
  docId?: string | null;
  /** The user closes the blocking sheet: the page closes the editor. Exactly false refuses. */
  onBlocked: () => unknown;
  /** Names the record: "Caisse principale". */
  title?: string;
  phrases?: { ouvertPar?: string; sur?: string; conseil?: string };
  /** What became of the editor's own send, for a lock that is lost meanwhile. */
  issue?: string;
  /**
   * Reads the record again into the page and says whether it changed. With it, a form that waited for another
   * station never saves an old copy over that station's work.
   */
  relire?: Relire;
  children: ReactNode;
}

/** Holds the lock of a record while the editor inside shows, and stands in its way while another station has it. */
export function DocumentLockBlocker({ docType, docId, relire, children, ...feuille }: DocumentLockBlockerProps) {
  const { entamer, ...verrou } = useDocumentLock(docType, docId, relire);
  const bloque = estBloque(verrou);
  const formulaire = placeDuFormulaire(verrou);
  return (
    <>
      {/* The touches in the editor's sheets pass here too, wherever the sheets are drawn. */}
      <div className="lock__editor" onPointerDownCapture={entamer} onInputCapture={entamer}>
        {formulaire !== 'absent' && children}
      </div>
      {formulaire === 'masque' && <CacheEditeur />}
      {verrou.sansVerrou && !bloque && <AvisSansVerrou />}
      <FeuilleVerrou open={bloque} perdu={verrou.perdu === true} par={verrou.lockedBy ?? {}} {...feuille} />
    </>
  );
}

/** Hides an editor that must keep what was typed. Its sheets draw in layers of their own: only a layer covers them. */
function CacheEditeur() {
  const cache = useRef<HTMLDivElement>(null);
  return (
    <Couche niveau="sheet" focus={cache}>
      <div ref={cache} className="lock__cover" tabIndex={-1} />
    </Couche>
  );
}

function AvisSansVerrou() {
  return createPortal(
    <div className="banner lock__notice" role="status">
      <Icone role="hors-ligne" taille={16} />
      <span>Modification sans verrou (serveur injoignable)</span>
    </div>,
    document.body,
  );
}

interface FeuilleVerrouProps extends Pick<DocumentLockBlockerProps, 'onBlocked' | 'title' | 'phrases' | 'issue'> {
  open: boolean;
  perdu: boolean;
  par: LockHolder;
}

function FeuilleVerrou({ open, perdu, par, onBlocked, title, phrases = {}, issue }: FeuilleVerrouProps) {
  const {
    ouvertPar = 'Ce document est ouvert par',
    sur = 'sur',
    conseil = "Pour éviter les conflits, l'édition est bloquée tant que l'autre poste n'a pas fermé le document. Réessayez dans quelques instants.",
  } = phrases;
  const depuis = formatHeure(par.lockedAt);
  return (
    <BottomSheet
      open={open}
      onClose={onBlocked}
      initialHeightPct={perdu ? 65 : 55}
      title={
        <span className="lock">
          <span className="tile tile--warning">
            <Icone role="cadenas" />
          </span>
          <span className="lock__text">
            {perdu ? 'Verrou perdu' : 'Document verrouillé'}
            <span className="lock__sub">
              {perdu ? 'Lecture seule — document pris par un autre poste' : 'Accès refusé — document ouvert ailleurs'}
            </span>
          </span>
          <button type="button" className="icon-button" aria-label="Fermer" onClick={() => void onBlocked()}>
            <Icone role="fermer" />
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
      {perdu && issue && <Note ton="error" className="lock__issue" texte={issue} />}
      <p>
        {ouvertPar} <strong>{par.userName || par.stationName || 'un autre poste'}</strong>
        {par.userName && par.stationName && (
          <>
            {' '}
            {sur} <strong>{par.stationName}</strong>
          </>
        )}
        {depuis && (
          <>
            {' depuis '}
            <strong>{depuis}</strong>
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
