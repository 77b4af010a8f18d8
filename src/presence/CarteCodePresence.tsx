import type { ReactNode, SyntheticEvent } from 'react';
import { Button } from '../kit/Button';
import { formatMontant } from '../kit/fields/amount';
import { formatHeure } from '../kit/formats';
import { Name, Num } from '../kit/Num';
import type { PresenceCode, Station } from './reading';
import { raisonPresence } from './reasons';

interface CardProps {
  c: PresenceCode;
  /** The six digits, while this code is revealed. */
  code: string | null;
  /** The code whose reveal runs, this one or another. */
  enCours: string | null;
  onVoir: (id: string) => void;
}

/** One write that waits, with all that tells the user whether he asked for it. */
export function CarteCodePresence({ c, code, enCours, onVoir }: CardProps) {
  return (
    <section className="card card--pad presence__card" aria-label={c.objet}>
      <dl className="presence__facts">
        <Fact label="Geste à confirmer" main>
          {c.objet}
        </Fact>
        {c.montant !== undefined && (
          <Fact label="Montant">
            <Num>{formatMontant(c.montant)}</Num>
          </Fact>
        )}
        <Fact label="Demandé sur">
          <StationName {...c.poste} />
        </Fact>
      </dl>
      <Reveal c={c} code={code} enCours={enCours} onVoir={onVoir} />
      <p className="presence__limits">
        <span>Valable jusqu’à {formatHeure(c.expiresAt)}</span>
        <span>Essais restants : {c.essaisRestants}</span>
      </p>
    </section>
  );
}

function Reveal({ c, code, enCours, onVoir }: CardProps) {
  const toDo = c.motDePasseAttendu ? 'mot_de_passe' : c.ressaisieAttendue ? 'ressaisie' : undefined;
  if (toDo) return <p className="note note--warning">{raisonPresence(toDo)}</p>;
  if (code) {
    return (
      <output
        className="presence__digits"
        aria-label="Code de présence"
        onCopy={refuse}
        onCut={refuse}
        onDragStart={refuse}
        onContextMenu={refuse}
      >
        {code}
      </output>
    );
  }
  return (
    <Button look="main" busy={enCours === c.id} disabled={enCours !== null} onClick={() => onVoir(c.id)}>
      Voir ce code
    </Button>
  );
}

const refuse = (e: SyntheticEvent) => e.preventDefault();

export function Fact({ label, main, children }: { label: string; main?: boolean; children: ReactNode }) {
  return (
    <div className={main ? 'presence__fact presence__fact--main' : 'presence__fact'}>
      <dt className="caps">{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}

/** Where a write was asked for, or a series opened. */
export function StationName({ serveur, nom }: Station) {
  if (serveur) return 'Ordinateur serveur';
  return nom ? <Name>{nom}</Name> : 'Un autre poste';
}
