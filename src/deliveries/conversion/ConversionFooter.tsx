import type { ReactNode } from 'react';
import { Button, SmallButton } from '../../kit/Button';
import { Chip } from '../../kit/Chip';
import { formatAriary, formatNombre } from '../../kit/formats';
import { Num } from '../../kit/Num';
import { SheetButtons } from '../../kit/sheets/SheetButtons';
import type { ConversionView } from './confirmState';
import type { ConversionPhase } from './conversion';

interface AlertProps {
  phase: Extract<ConversionPhase, { name: 'pret' }>;
  view: ConversionView;
  busy: boolean;
  onReread: () => unknown;
}

/** The one thing that stands in the way, just above the buttons. The rest of the sheet shows all of them. */
export function conversionAlert({ phase, view, busy, onReread }: AlertProps): ReactNode {
  const { code, raison } = view.confirmer;
  const { message, reessayer, relecture } = phase;
  const retry = (
    <span className="note__actions">
      <SmallButton disabled={relecture || busy} onClick={onReread}>
        Réessayer
      </SmallButton>
    </span>
  );
  const reason = code === 'horsReseau' || code === 'entrepot' ? raison : undefined;
  const text = reason && message && reason !== message ? `${reason}\n${message}` : message || reason;
  if (text) {
    return (
      <>
        <span>{text}</span>
        {reessayer && retry}
      </>
    );
  }
  switch (code) {
    case 'plafondsDepasses':
      return 'Plafonds client : ⚠ DÉPASSÉ';
    case 'plafondsIllisibles':
    case 'references':
      return (
        <>
          <span>{code === 'references' ? raison : 'Plafonds du client illisibles'}</span>
          {retry}
        </>
      );
    default:
      return undefined;
  }
}

interface FooterProps {
  view: ConversionView;
  busy: boolean;
  onCancel: () => unknown;
  onConfirm: () => void;
}

/** What the delivery comes to, and its buttons. */
export function ConversionFooter({ view, busy, onCancel, onConfirm }: FooterProps) {
  const { montant, resume, confirmer } = view;
  return (
    <>
      <Summary view={view} />
      <p className="conversion-total">
        <b>
          <Num>{montant === null ? '—' : formatAriary(montant)}</Num>
        </b>
        <span className="is-soft">hors TVA</span>
        {resume.articles > 0 && <StockChip stock={view.stock} />}
      </p>
      <SheetButtons busy={busy} onCancel={onCancel}>
        <Button
          look="accent"
          className="conversion-confirm"
          busy={busy}
          disabled={!confirmer.actif}
          onClick={onConfirm}
        >
          {busy ? 'Conversion...' : 'Confirmer la livraison'}
        </Button>
      </SheetButtons>
    </>
  );
}

function Summary({ view: { resume, consigne, frais } }: { view: ConversionView }) {
  const { articles, unites, colis } = resume;
  const units = formatNombre(unites, 2);
  const parts = [
    `${articles} article(s)`,
    colis > 0 ? `${units} unités (${formatNombre(colis, 2)} colis)` : `${units} unités`,
    consigne.etat === 'lu' && consigne.total > 0 && `Consigne ${formatAriary(consigne.total)}`,
    frais.etat === 'lu' && frais.montant > 0 && `Frais ${formatAriary(frais.montant)}`,
  ];
  return (
    <p className="conversion-summary">
      {parts.filter(Boolean).map((part, index) => (
        <span key={String(part)}>
          {index > 0 && '· '}
          <span>{part}</span>{' '}
        </span>
      ))}
    </p>
  );
}

function StockChip({ stock: { ok, etat } }: Pick<ConversionView, 'stock'>) {
  if (ok) return <Chip tone="success">Dispo</Chip>;
  if (etat === 'lu') return <Chip tone="danger">Stock insuffisant</Chip>;
  return etat === 'illisible' && <Chip tone="warning">stock des entrepôts illisible</Chip>;
}
