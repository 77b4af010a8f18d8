import { useEffect, useRef } from 'react';
import { SmallButton } from '../../kit/Button';
import { formatAriaryCentimes as money } from '../../kit/formats';
import { Note } from '../../kit/Note';
import { PART_LABELS, SLIP_PARTS } from '../../slips/slipParts';
import type { PaymentState } from './paymentSession';

interface EarlierPaymentProps {
  state: PaymentState;
  busy: boolean;
  onStartAnew: () => void;
}

/** What became of the payments that this sheet, or an earlier opening of it, has sent. */
export function EarlierPayment({ state: { doubt, recorded, news }, busy, onStartAnew }: EarlierPaymentProps) {
  const place = useRef<HTMLDivElement>(null);
  // The user may have scrolled down to the button that brought this about.
  useEffect(() => {
    if (news || doubt) place.current?.scrollIntoView({ block: 'nearest' });
  }, [news, doubt]);

  const done = SLIP_PARTS.filter((part) => recorded[part] !== undefined);
  const another = (
    <SmallButton disabled={busy} onClick={onStartAnew}>
      Ce n’est pas la suite : saisir un nouveau paiement
    </SmallButton>
  );
  if (!doubt && !news && done.length === 0) return null;
  return (
    <div ref={place} className="payment-sheet__news">
      {doubt?.checking && (
        <Note
          icon="waiting"
          title={`Envoi précédent à vérifier : ${doubt.label}`}
          text="Vérification au serveur : ce paiement a-t-il été enregistré ?"
        />
      )}
      {doubt && !doubt.checking && (
        <Note
          tone="warning"
          icon="question"
          title={`Envoi précédent à vérifier : ${doubt.label}`}
          text="Peut-être enregistré : le serveur ne répond pas, impossible de vérifier. Rien n’est renvoyé tant qu’il n’a pas répondu. Regardez les paiements du bordereau avant de recommencer."
        >
          {another}
        </Note>
      )}
      {done.length > 0 && (
        <Note
          tone="success"
          icon="success"
          title="Déjà enregistré au serveur — ne sera pas renvoyé"
          text={done.map((part) => `${PART_LABELS[part].full} : ${money(recorded[part])}`).join(' · ')}
        >
          {(!doubt || doubt.checking) && another}
        </Note>
      )}
      {news && <Note tone={news.tone} text={news.text.map((sentence) => <p key={sentence}>{sentence}</p>)} />}
    </div>
  );
}
