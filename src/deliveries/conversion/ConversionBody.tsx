import { type ReactNode, useEffect, useRef, useState } from 'react';
import { SmallButton } from '../../kit/Button';
import { FoldButton } from '../../kit/FoldButton';
import { Icon } from '../../kit/icons';
import { TabBar } from '../../kit/lists/TabBar';
import { Note } from '../../kit/Note';
import { CartePlafonds } from './CartePlafonds';
import { type ConversionView, msgCeilingsUnreadable, msgStockUnreadable } from './confirmState';
import type { Conversion, ConversionPhase } from './conversion';
import { montantsConversion } from './conversionAmounts';
import { cartePlafonds } from './conversionCeilings';
import { infoStockLigne } from './conversionStock';
import { LigneBl } from './LigneBl';
import { PackagingTab } from './PackagingTab';

interface ConversionBodyProps {
  conversion: Conversion;
  phase: Extract<ConversionPhase, { name: 'pret' }>;
  view: ConversionView;
  /** A send is under way. */
  busy: boolean;
  onReread: () => unknown;
  onQuantity: (id: string) => void;
  onWarehouse: (id: string) => void;
}

/** The order as it will be delivered. */
export function ConversionBody(props: ConversionBodyProps) {
  const { conversion, phase, view, busy, onQuantity, onWarehouse } = props;
  const { entrepots, entrepotsLignes, entrepotsIllisibles, references } = phase;
  const { lignes } = view;
  const [tab, setTab] = useState<'articles' | 'emballages'>('articles');
  const [isFeeOpen, setFeeOpen] = useState(false);
  const deposits = view.consigne.etat === 'lu' ? view.consigne.lignes : [];
  const list = useShortLineInSight(view.stock.etat === 'lu');
  const ceilings = useCeilingsCard(view);
  return (
    <>
      <StockWarning />
      {entrepotsIllisibles !== null && (
        <Failure
          text={`La liste des entrepôts n'a pas pu être lue (${entrepotsIllisibles}) : rien n'a été fait. Touchez « Réessayer ».`}
          disabled={busy}
          onRetry={conversion.open}
        />
      )}
      {lignes.length > 0 && <Readings {...props} />}
      {ceilings.isAbove && ceilings.card}
      <div>
        <TabBar
          label="Contenu du bon"
          value={tab}
          onChange={setTab}
          options={[
            { value: 'articles', label: `Articles (${lignes.length})` },
            { value: 'emballages', label: `Emballages (${deposits.length})` },
          ]}
        />
        {tab === 'emballages' ? (
          <PackagingTab
            references={references}
            view={view}
            isFeeOpen={isFeeOpen}
            onFee={() => setFeeOpen(!isFeeOpen)}
          />
        ) : lignes.length === 0 ? (
          <p className="conversion-none">
            <b>Aucun article à livrer</b>
            <span>Tous les articles ont été retirés</span>
          </p>
        ) : (
          <ul ref={list}>
            {lignes.map((line) => (
              <LigneBl
                key={line.id}
                ligne={line}
                stock={infoStockLigne(view.stock.parLigne.get(line.id), line, view.stock.etat)}
                entrepot={
                  entrepots.length > 0
                    ? (entrepots.find(({ id }) => String(id) === entrepotsLignes[line.id])?.name ?? null)
                    : undefined
                }
                disabled={busy}
                conversion={conversion}
                onQuantity={onQuantity}
                onWarehouse={onWarehouse}
              />
            ))}
          </ul>
        )}
      </div>
      {!ceilings.isAbove && ceilings.card}
    </>
  );
}

/** Once the stock is known, the list stands at the first article that lacks some of it. */
function useShortLineInSight(isStockRead: boolean) {
  const list = useRef<HTMLUListElement>(null);
  useEffect(() => {
    const line = isStockRead && list.current?.querySelector('.is-short');
    if (!line) return;
    const body = line.closest('.sheet__body')!;
    const [shown, room] = [line.getBoundingClientRect(), body.getBoundingClientRect()];
    body.scrollTop += shown.top - room.top - (room.height - shown.height) / 2;
  }, [isStockRead]);
  return list;
}

/** One line until it is touched. */
function StockWarning() {
  const [unfolded, setUnfolded] = useState(false);
  return (
    <FoldButton
      isOpen={unfolded}
      onToggle={() => setUnfolded(!unfolded)}
      className="note note--warning conversion-warning"
    >
      <Icon name="warning" />
      <span className={unfolded ? 'note__text' : 'note__text cut'}>
        Le stock sera décrémenté pour chaque article. Ajustez les quantités ou supprimez les lignes indisponibles avant
        de valider.
      </span>
      <Icon name={unfolded ? 'fold' : 'unfold'} />
    </FoldButton>
  );
}

/** What is being read, and what could not be. */
function Readings({ phase, view, busy, onReread }: ConversionBodyProps) {
  const { consigne, frais, plafonds, stock } = view;
  const retry = { disabled: busy || phase.relecture, onRetry: onReread };
  return (
    <>
      {plafonds.etat === 'enCours' && consigne.etat === 'lu' && frais.etat === 'lu' && (
        <Note icon="waiting" text="Vérification des plafonds et du nombre de bordereaux en cours…" />
      )}
      {plafonds.etat === 'illisible' && (
        <Failure title="Plafonds du client illisibles" text={msgCeilingsUnreadable(plafonds)} {...retry} />
      )}
      {stock.etat === 'illisible' && (
        <Failure title="Stock des entrepôts illisible" text={msgStockUnreadable(stock)} {...retry} />
      )}
      {consigne.etat === 'illisible' && <Failure text={consigne.message} {...retry} />}
    </>
  );
}

interface FailureProps {
  title?: string;
  text: ReactNode;
  disabled: boolean;
  onRetry: () => unknown;
}

const Failure = ({ title, text, disabled, onRetry }: FailureProps) => (
  <Note
    tone="error"
    title={title}
    text={text}
    button={
      <SmallButton disabled={disabled} onClick={onRetry}>
        Réessayer
      </SmallButton>
    }
  />
);

/** The card, once the ceilings are known. `isAbove`: its place is above the articles. */
function useCeilingsCard({ lignes, plafonds, consigne, frais }: ConversionView) {
  const isKnown = plafonds.etat === 'lu' && consigne.etat === 'lu' && frais.etat === 'lu';
  const carte = isKnown
    ? cartePlafonds(plafonds.info, montantsConversion(lignes, frais.montant, consigne.lignes))
    : undefined;
  const [isOpen, setOpen] = useState(false);
  const [isDetailOpen, setDetailOpen] = useState(false);
  const isExceeded = carte?.depasse === true;
  // What the customer has to pay first stands above the articles, and stays there: they must not move under the finger that
  // takes some away until the rest may be delivered.
  const [isAbove, setAbove] = useState(false);
  useEffect(() => {
    if (!isExceeded) return;
    setAbove(true);
    setOpen(true);
  }, [isExceeded]);
  const card = isKnown && carte && carte.rangees.length > 0 && (
    <CartePlafonds
      carte={carte}
      info={plafonds.info}
      ouverte={isOpen}
      onBascule={() => setOpen(!isOpen)}
      detailOuvert={isDetailOpen}
      onDetail={() => setDetailOpen(!isDetailOpen)}
    />
  );
  return { isAbove, card };
}
