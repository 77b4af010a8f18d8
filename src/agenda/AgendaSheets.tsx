import { type ReactNode, useState } from 'react';
import type { DeliveryZone } from '../client-records/clientRecord';
import { Button } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { SearchField } from '../kit/fields/SearchField';
import { formatAriary } from '../kit/formats';
import { onTap, tapFeedback, vibrate } from '../kit/gestures';
import { Icon } from '../kit/icons';
import { searchIn } from '../kit/lists/search';
import { Name, Num } from '../kit/Num';
import { ActionSheetItem } from '../kit/sheets/ActionSheetItem';
import { BottomSheet } from '../kit/sheets/BottomSheet';
import { SlipSubject } from '../slips/SlipSubject';
import type { ServerSlip } from '../slips/slipRecord';
import type { AgendaCommands } from './AgendaSlipCard';
import { amountDue, NO_ZONE, owesPart } from './recoveryAgenda';

// ---------- Zones ----------

interface ZoneFilterSheetProps {
  zones: readonly DeliveryZone[];
  slipCountsByZone: ReadonlyMap<string, number>;
  selected: readonly string[];
  /** `NO_ZONE` among them stands for the slips without a zone. */
  onChange: (zoneIds: string[]) => void;
  onClose: () => void;
}

/** Fewer are seen at a glance. */
const SEARCHED_FROM = 9;

/** Nothing is chosen until it is applied. */
export function ZoneFilterSheet({ zones, slipCountsByZone, selected, onChange, onClose }: ZoneFilterSheetProps) {
  const [chosen, setChosen] = useState([...selected]);
  const [search, setSearch] = useState('');
  const listed = searchIn(zones, search, ({ name }) => [name]);
  const row = (id: string, name: ReactNode, isQuiet = false) => (
    <ZoneCheckRow
      key={id}
      name={name}
      count={slipCountsByZone.get(id) ?? 0}
      italic={isQuiet}
      checked={chosen.includes(id)}
      onToggle={() => setChosen(chosen.includes(id) ? chosen.filter((other) => other !== id) : [...chosen, id])}
    />
  );
  return (
    <BottomSheet
      onClose={onClose}
      title="Filtrer par zone"
      initialHeightPct={75}
      header={
        zones.length >= SEARCHED_FROM && (
          <SearchField value={search} onChange={setSearch} placeholder="Rechercher une zone…" />
        )
      }
      footer={
        <div className="buttons">
          <Button onClick={onClose}>Annuler</Button>
          <Button
            look="accent"
            onClick={() => {
              vibrate(15);
              onChange(chosen);
              onClose();
            }}
          >
            {chosen.length === 0 ? 'Tout afficher' : `Appliquer · ${chosen.length}`}
          </Button>
        </div>
      }
    >
      {chosen.length > 0 && (
        <Button
          look="outline"
          onClick={() => {
            vibrate(8);
            setChosen([]);
          }}
        >
          {`Effacer la sélection (${chosen.length})`}
        </Button>
      )}
      <div>
        {(slipCountsByZone.get(NO_ZONE) ?? 0) > 0 && row(NO_ZONE, 'Sans zone', true)}
        {listed.map(({ id, name }) => row(String(id), <Name>{name}</Name>))}
        {listed.length === 0 && search.trim() && (
          <p className="picker__none">{`Aucune zone trouvée pour "${search}"`}</p>
        )}
      </div>
    </BottomSheet>
  );
}

interface ZoneCheckRowProps {
  checked: boolean;
  onToggle: () => void;
  name: ReactNode;
  /** Slips in this zone. */
  count: number;
  /** It stands for no zone. */
  italic: boolean;
}

const ZoneCheckRow = ({ checked, onToggle, name, count, italic }: ZoneCheckRowProps) => (
  // biome-ignore lint/a11y/useSemanticElements: a native box could not hold the count
  <button
    type="button"
    role="checkbox"
    aria-checked={checked}
    className={checked ? 'action tap is-checked' : 'action tap'}
    onClick={onTap(onToggle, 8)}
  >
    <span className="check">
      <Icon name="tick" size={16} />
    </span>
    <span className={italic ? 'action__text zone--none' : 'action__text action__label'}>{name}</span>
    <Chip>{count}</Chip>
  </button>
);

// ---------- One slip ----------

interface SlipActionsSheetProps {
  slip: ServerSlip;
  /** Of the customer. */
  phone: string | null | undefined;
  commands: AgendaCommands;
  /** Only for those who may. */
  onLitige?: () => void;
  onClose: () => void;
}

export function SlipActionsSheet({ slip, phone, commands, onLitige, onClose }: SlipActionsSheetProps) {
  const { pay, reschedule, open } = commands;
  const isOpen = slip.status === 'validated';
  const rest = amountDue(slip);
  const choose = (action: () => void, vibrationMs = 15) => {
    vibrate(vibrationMs);
    onClose();
    action();
  };
  return (
    <BottomSheet onClose={onClose} title="Actions" initialHeightPct={52}>
      <SlipSubject slip={slip}>
        {rest > 0 && (
          <>
            {' · Reste : '}
            <Num>{formatAriary(rest)}</Num>
          </>
        )}
      </SlipSubject>
      <div>
        {pay && isOpen && owesPart(slip) && (
          <ActionSheetItem icon="card" ton="success" label="Encaisser" onClick={() => choose(() => pay(slip))} />
        )}
        {reschedule && isOpen && (
          <ActionSheetItem
            icon="reschedule"
            ton="info"
            label="Reporter le recouvrement"
            onClick={() => choose(() => reschedule(slip))}
          />
        )}
        <CallClientButton phone={String(phone ?? '').trim()} />
        <ActionSheetItem icon="show" label="Voir le détail" onClick={() => choose(() => open(slip.id), 8)} />
        {onLitige && isOpen && (
          <ActionSheetItem icon="warning" ton="warning" label="Signaler un litige" onClick={() => choose(onLitige)} />
        )}
      </div>
    </BottomSheet>
  );
}

const CallClientButton = ({ phone }: { phone: string }) =>
  phone ? (
    <a className="action tap" href={`tel:${phone.replace(/\s/g, '')}`} onClick={(event) => tapFeedback(event, 15)}>
      <span className="tile tile--success">
        <Icon name="call" />
      </span>
      <span className="action__text">
        <span className="action__label">Appeler</span>
        <span className="action__sub">
          <Num>{phone}</Num>
        </span>
      </span>
    </a>
  ) : (
    <ActionSheetItem icon="call" label="Appeler" sub="Pas de numéro sur la fiche client" disabled onClick={() => {}} />
  );
