import { memo } from 'react';
import { Name, Num } from '../../kit/Num';
import { EntryCard, EntryQuantity } from '../EntryCard';
import type { LigneInventaire } from './comptageApi';
import { affichageComptage, writeGap } from './countLines';
import { formatHeureComptage } from './countTexts';

interface CountLineCardProps {
  line: LigneInventaire;
  online: boolean;
  /** The fiche takes no more counts. */
  isClosed: boolean;
  seesStock: boolean;
  /** Pieces that lie in baskets. */
  inBaskets: number;
  onOpen: (id: string) => void;
}

/** One article of an inventory fiche, with its count. */
export const CountLineCard = memo(function CountLineCard(props: CountLineCardProps) {
  const { line, online, isClosed, seesStock, inBaskets, onOpen } = props;
  const counted = affichageComptage(line);
  const caption = counted?.ecart ? 'écart' : online ? 'unités' : 'éteint';
  return (
    <EntryCard
      disabled={!online || isClosed}
      dimmed={!online}
      title={<Name>{line.itemName}</Name>}
      end={
        <EntryQuantity tone={counted && 'success'} caption={caption}>
          <Num>{counted?.texte ?? '—'}</Num>
        </EntryQuantity>
      }
      onClick={() => onOpen(line.id)}
    >
      <span className="entry-card__line">{online ? <Recorded line={line} /> : 'saisie impossible'}</span>
      {seesStock && <Stock line={line} />}
      {inBaskets > 0 && <span className="entry-card__line">{`${inBaskets} en paniers`}</span>}
    </EntryCard>
  );
});

/** When the line was counted, and by whom; the article's code until then. */
function Recorded({ line: { comptage, itemCode, ...line } }: { line: LigneInventaire }) {
  const time = affichageComptage(line) && formatHeureComptage(comptage?.a);
  if (!time) return itemCode && <span className="num">{itemCode}</span>;
  return (
    <>
      {`enregistré ${time}`}
      {comptage?.parNom && (
        <>
          {' · '}
          <Name>{comptage.parNom}</Name>
        </>
      )}
    </>
  );
}

function Stock({ line: { comptage, systemQuantity } }: { line: LigneInventaire }) {
  const { photo, ecart } = comptage ?? {};
  if (typeof photo === 'number') {
    return (
      <span className="entry-card__line">
        Stock au comptage <Num>{photo}</Num>
        {typeof ecart === 'number' && (
          <>
            {' · '}écart figé <Num>{writeGap(ecart)}</Num>
          </>
        )}
      </span>
    );
  }
  if (typeof systemQuantity !== 'number') return null;
  return (
    <span className="entry-card__line">
      Stock à la création de la fiche : <Num>{systemQuantity}</Num>
    </span>
  );
}
