import { useState } from 'react';
import { Button } from './Button';
import { AddArticleButton } from './entry/AddArticleButton';
import { DepositRow } from './entry/DepositRow';
import { LineControls } from './entry/LineControls';
import { TotalCell, TotalDetailRow, TotalsFooter } from './entry/TotalsFooter';
import { formatAriary } from './formats';
import { Name, Num } from './Num';
import { PageHeader } from './PageHeader';

/** The page of the gallery that shows what documents are entered with. */
export function EntryPieces() {
  const [quantity, setQuantity] = useState(12);
  const total = 93_708_333 * quantity;
  return (
    <main className="page">
      <PageHeader title="Saisie" showBack />
      <div className="scroll">
        <div className="card card--pad">
          <AddArticleButton onClick={() => setQuantity(quantity + 1)} />
          <ul>
            <li className="entry-line">
              <div className="entry-line__top">
                <p className="entry-line__name clamp-2">
                  <Name>Jus de fruits pressés Mahavelona, mangue et fruit de la passion</Name>
                </p>
                <b>
                  <Num>{formatAriary(total)}</Num>
                </b>
              </div>
              <LineControls
                packageLabel="Carton 24 (×24)"
                quantity={quantity}
                onQuantity={setQuantity}
                onEditQuantity={() => {}}
                onEditPackage={() => {}}
                onRemove={() => setQuantity(0)}
              />
            </li>
            <DepositRow isCrate designation="Casier 24" quantity={12} unitPrice={10_000} totalPrice={120_000} />
          </ul>
          <TotalsFooter
            total={total + 120_000}
            cells={
              <>
                <TotalCell label="Articles" value={<Num>{formatAriary(total)}</Num>} />
                <TotalCell label="Emballages" value={<Num>{formatAriary(120_000)}</Num>} />
              </>
            }
            button={
              <Button look="main" onClick={() => {}}>
                Créer le BC
              </Button>
            }
          >
            <dl className="facts">
              <TotalDetailRow label="Quantités">
                <Num>{quantity}</Num>
              </TotalDetailRow>
            </dl>
          </TotalsFooter>
        </div>
      </div>
    </main>
  );
}
