import type { ReactNode } from 'react';
import { EncoursBreakdownSections } from '../../customers/EncoursBreakdownSection';
import { Chip } from '../../kit/Chip';
import { FoldButton } from '../../kit/FoldButton';
import { formatAriary, formatNombre } from '../../kit/formats';
import { Icon } from '../../kit/icons';
import { Num } from '../../kit/Num';
import { type CeilingRow, type CeilingsCard, type ConversionCeilings, ceilingsAdvice } from './conversionCeilings';

interface CartePlafondsProps {
  carte: CeilingsCard;
  /** For its breakdown. */
  info: ConversionCeilings;
  ouverte: boolean;
  onBascule: () => void;
  detailOuvert: boolean;
  onDetail: () => void;
}

/** Where the customer stands against his ceilings once this is delivered. */
export function CartePlafonds({ carte, info, ouverte, onBascule, detailOuvert, onDetail }: CartePlafondsProps) {
  const { rangees, depasse, totalEncours, nbDetail } = carte;
  const { breakdown } = info;
  return (
    <section className={depasse ? 'card ceilings ceilings--exceeded' : 'card ceilings'}>
      <Fold open={ouverte} onToggle={onBascule}>
        {depasse ? 'Plafonds client : ⚠ DÉPASSÉ' : 'Plafonds client : ✓ OK'}
      </Fold>
      {ouverte && (
        <>
          {rangees.map((row) => (
            <Ceiling key={row.cle} row={row} />
          ))}
          <p>
            <span>Encours total :</span> <Num>{formatAriary(totalEncours)}</Num>
          </p>
          {depasse && <p className="ceilings__advice">{ceilingsAdvice(carte)}</p>}
          {nbDetail > 0 && breakdown && (
            <>
              <Fold open={detailOuvert} onToggle={onDetail}>
                {`Détail de l'encours (${nbDetail} lignes)`}
              </Fold>
              {detailOuvert && <EncoursBreakdownSections breakdown={breakdown} />}
            </>
          )}
        </>
      )}
    </section>
  );
}

interface FoldProps {
  open: boolean;
  onToggle: () => void;
  children: string;
}

const Fold = ({ open, onToggle, children }: FoldProps) => (
  <FoldButton isOpen={open} onToggle={onToggle} className="ceilings__fold">
    <b>{children}</b>
    <Icon name={open ? 'fold' : 'unfold'} />
  </FoldButton>
);

const TITLES = { nu: 'NU / Marchandise', emballage: 'Emballage', bordereau: 'Bordereau en cours' };

function Ceiling({ row: { cle, encours, commande, total, plafond, depasse, ainjecter } }: { row: CeilingRow }) {
  const write = (value: number) => <Num>{formatNombre(value)}</Num>;
  return (
    <div className="ceilings__row">
      <div className="ceilings__head">
        <b>{TITLES[cle]}</b>
        <Chip tone={depasse ? 'danger' : 'success'}>{depasse ? '⚠ DÉPASSÉ' : '✓ OK'}</Chip>
      </div>
      <div className="figures">
        <Figure label="Encours">{write(encours)}</Figure>
        <Figure label="Commande">
          <Num>{`+${formatNombre(commande)}`}</Num>
        </Figure>
        <Figure label="Total">{write(total)}</Figure>
        <Figure label="Plafond">{write(plafond)}</Figure>
      </div>
      <p className="ceilings__excess">
        <span>À injecter</span>{' '}
        <b>
          {ainjecter === 0 ? '—' : cle === 'bordereau' ? `${ainjecter} bord.` : <Num>{formatAriary(ainjecter)}</Num>}
        </b>
      </p>
    </div>
  );
}

const Figure = ({ label, children }: { label: string; children: ReactNode }) => (
  <span className="figure">
    <span className="caps">{label}</span>
    <span className="figure__value">{children}</span>
  </span>
);
