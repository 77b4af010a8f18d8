import { Icon } from '../../kit/icons';
import { Name, Num } from '../../kit/Num';
import { isTrue } from '../../kit/reads/recordValues';
import { EntryCard, EntryQuantity } from '../EntryCard';
import { estCorrection, writeSigned } from '../typedNumber';
import { verrouLigneCasse } from './breakageTexts';
import type { LigneCasse } from './casseApi';

interface BreakageLineCardProps {
  line: LigneCasse;
  isValidated: boolean;
  onOpen: (id: string) => void;
}

export function BreakageLineCard({ line, isValidated, onOpen }: BreakageLineCardProps) {
  const isCorrection = estCorrection(line.quantity);
  const isOpen = isTrue(line.modifiable) && !isValidated;
  return (
    <EntryCard
      disabled={!isOpen}
      title={<Name>{line.itemName}</Name>}
      end={
        <EntryQuantity tone={isCorrection ? 'brand' : undefined}>
          {isCorrection && <Icon name="goods-return" size={16} />}
          <Num>{writeSigned(line.quantity)}</Num>
        </EntryQuantity>
      }
      onClick={() => onOpen(line.id)}
    >
      <span className="entry-card__line">
        {isOpen ? (
          <Name>{line.employeeName}</Name>
        ) : (
          <>
            <Icon name="lock" size={14} />
            {isValidated ? <Name>{verrouLigneCasse(line, true)}</Name> : verrouLigneCasse(line, false)}
          </>
        )}
      </span>
    </EntryCard>
  );
}
