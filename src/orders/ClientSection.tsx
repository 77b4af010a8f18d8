import { type ReactNode, useState } from 'react';
import type { Client } from '../client-records/clientRecord';
import { IconButton } from '../kit/Button';
import { FoldButton } from '../kit/FoldButton';
import { onTap } from '../kit/gestures';
import { Icon } from '../kit/icons';
import { Note, NoteButton } from '../kit/Note';
import { Name } from '../kit/Num';
import { BandeEncours } from './BandeEncours';
import { titreDepassement } from './ceilingWarnings';
import { msgConditionnementSupprime } from './colisDeVente';
import type { Entered, OrderEntry } from './orderEntry';
import type { OrderFigures } from './orderFigures';
import { MSG_ENCOURS_ILLISIBLE } from './outstanding';

interface ClientSectionProps {
  entry: OrderEntry;
  entered: Entered;
  figures: OrderFigures;
  onPick: () => void;
}

/** For whom the order is, what he owes, and what the cart means for him. */
export function ClientSection({ entry, entered, figures, onPick }: ClientSectionProps) {
  const { client, tariffNotice } = entered;
  const { warnings, lostPackages } = figures;
  const [showsWarnings, setShowsWarnings] = useState(false);
  return (
    <>
      <div className="order-client">
        <button
          type="button"
          className={client ? 'field__box tap' : 'field__box tap is-error order-client__missing'}
          aria-haspopup="dialog"
          onClick={onTap(onPick, 6)}
        >
          <Icon name="person" />
          {client ? (
            <span className="field__value">
              <span className="caps">Client</span>
              <b className="clamp-2">
                <Name>{client.name}</Name>
              </b>
            </span>
          ) : (
            <span className="field__value">Choisir un client *</span>
          )}
          <Icon name="unfold" />
        </button>
        {warnings && (
          <button
            type="button"
            className="order-client__warnings tap"
            aria-label={titreDepassement(warnings)}
            title={titreDepassement(warnings)}
            aria-expanded={showsWarnings}
            onClick={onTap(() => setShowsWarnings(!showsWarnings), 6)}
          >
            <Icon name="warning" />
            {warnings.messages.length > 1 && <span>{warnings.messages.length}</span>}
          </button>
        )}
      </div>
      {tariffNotice && (
        <Note
          tone="info"
          text={tariffNotice}
          button={<IconButton icon="close" label="Fermer ce message" onClick={entry.dismissTariffNotice} />}
        />
      )}
      {lostPackages > 0 && <Note tone="warning" text={msgConditionnementSupprime(lostPackages)} />}
      {client && <Encours client={client} entered={entered} onRetry={entry.readEncours} />}
      {warnings && showsWarnings && (
        <Note
          tone="warning"
          role="alert"
          title={titreDepassement(warnings)}
          text={
            <>
              {warnings.messages.map((message) => (
                <p key={message}>{message}</p>
              ))}
              <b>Vous pouvez enregistrer ce bon ; il pourra être refusé plus tard, à la transformation en BL.</b>
            </>
          }
        />
      )}
    </>
  );
}

interface EncoursProps {
  client: Client;
  entered: Entered;
  onRetry: () => void;
}

/** With an empty cart all of it; then one line, which unfolds to the ceilings. */
function Encours({ client, entered: { encours, cart }, onRetry }: EncoursProps): ReactNode {
  const [isOpen, setIsOpen] = useState(false);
  if (encours.etat === 'lecture') {
    return (
      <p className="subject entry-waiting">
        <Icon name="waiting" size={16} />
        <span>Lecture de l'encours du client…</span>
      </p>
    );
  }
  if (encours.etat === 'erreur') {
    return (
      <Note
        tone="warning"
        text={
          <>
            <b>{MSG_ENCOURS_ILLISIBLE}</b> · <span>{encours.erreur}</span>
          </>
        }
        button={<NoteButton action={onRetry}>Réessayer</NoteButton>}
      />
    );
  }
  const { merchandiseCeiling, packagingCeiling, outstandingDeliveryLimit } = client;
  const hasCeilings = [merchandiseCeiling, packagingCeiling, outstandingDeliveryLimit].some((value) => value != null);
  const canFold = cart.length > 0 && hasCeilings;
  const strip = <BandeEncours data={encours.data} client={client} avecPlafonds={cart.length === 0 || isOpen} />;
  if (!canFold) return <div className="subject">{strip}</div>;
  return (
    <FoldButton isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)} className="subject order-client__encours">
      {strip}
      <Icon name={isOpen ? 'fold' : 'unfold'} size={16} />
    </FoldButton>
  );
}
