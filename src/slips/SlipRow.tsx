import { memo, type RefObject } from 'react';
import { CLIENT_PALETTE, COLORS } from '../kit/colors';
import { formatAriary, formatDateHeure } from '../kit/formats';
import { useEntrance } from '../kit/lists/entrance';
import { ListCard } from '../kit/lists/ListCard';
import { Name } from '../kit/Num';
import { type ServerSlip, slipStatusChip } from './slipRecord';

interface SlipRowProps {
  slip: ServerSlip;
  idx: number;
  isFirstOfClient: boolean;
  /** Slips of this customer in the whole list. */
  groupCount: number;
  /** Whether the page has just opened: its rows then enter one after another. */
  opening: RefObject<boolean>;
  onOpen: (id: string) => void;
}

/** One slip of the list. Its texts may be anything: one bad record must not take the page. */
export const SlipRow = memo(function SlipRow({
  slip,
  idx,
  isFirstOfClient,
  groupCount,
  opening,
  onOpen,
}: SlipRowProps) {
  const animationDelay = useEntrance(opening, idx);
  const { id, number, date, clientName, status, nuBalance = 0, embBalance = 0, totalAmount = 0 } = slip;
  const owes = status === 'validated' && (nuBalance > 0 || embBalance > 0);
  const { label, tone } = slipStatusChip(String(status));
  return (
    <ListCard
      title={
        <>
          {clientName ? <Name>{String(clientName)}</Name> : 'Sans client'}
          {isFirstOfClient && groupCount > 1 && (
            <>
              {'  '}
              <span className="num is-muted">×{groupCount}</span>
            </>
          )}
        </>
      }
      titleRight={<span className={tone ? `chip chip--${tone}` : 'chip'}>{label}</span>}
      breakdown={[
        { label: 'NU', value: formatAriary(nuBalance), muted: !owes || nuBalance === 0, color: colourOf(nuBalance) },
        {
          label: 'Emb',
          value: formatAriary(embBalance),
          muted: !owes || embBalance === 0,
          color: colourOf(embBalance),
        },
        { label: 'Somme', value: formatAriary(totalAmount), emphasis: true, color: colourOf(totalAmount) },
      ]}
      reference={String(number || id)}
      dateTime={String(formatDateHeure(date))}
      statusColor={clientPaletteColour(clientName || 'Sans client')}
      animationDelay={animationDelay}
      startsGroup={isFirstOfClient && idx > 0}
      onClick={() => onOpen(id)}
    />
  );
});

/** What the customer has to his credit does not look like a debt. */
const colourOf = (amount: number) => (amount < 0 ? COLORS.success : undefined);

/** The same name has the same stripe on every phone. */
export function clientPaletteColour(name: string): string {
  let hash = 0;
  for (const character of String(name).trim().toLowerCase().split('')) hash = (hash * 31 + character.charCodeAt(0)) | 0;
  return CLIENT_PALETTE[Math.abs(hash) % CLIENT_PALETTE.length]!;
}
