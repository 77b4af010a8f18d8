import type { ReactNode, SyntheticEvent } from 'react';
import { formatMontant } from '../kit/amount';
import { formatHeure } from '../kit/formats';
import { toucher } from '../kit/gestes';
import { Icone } from '../kit/icones';
import { Nom, Num } from '../kit/Num';
import type { Poste, PresenceCode } from './lecture';
import { raisonPresence } from './raisons';

interface CarteProps {
  c: PresenceCode;
  /** The six digits, while this code is revealed. */
  code: string | null;
  /** The code whose reveal runs, this one or another. */
  enCours: string | null;
  onVoir: (id: string) => void;
}

/** One write that waits, with all that tells the user whether he asked for it. */
export function CarteCodePresence({ c, code, enCours, onVoir }: CarteProps) {
  return (
    <section className="card card--pad presence__carte">
      <dl className="presence__faits">
        <Fait label="Geste à confirmer" principal>
          {c.objet}
        </Fait>
        {c.montant !== undefined && (
          <Fait label="Montant">
            <Num>{formatMontant(c.montant)}</Num>
          </Fait>
        )}
        <Fait label="Demandé sur">
          <NomPoste {...c.poste} />
        </Fait>
      </dl>
      <Revelation {...{ c, code, enCours, onVoir }} />
      <p className="presence__limites">
        <span>Valable jusqu’à {formatHeure(c.expiresAt)}</span>
        <span>Essais restants : {c.essaisRestants}</span>
      </p>
    </section>
  );
}

function Revelation({ c, code, enCours, onVoir }: CarteProps) {
  const aFaire = c.motDePasseAttendu ? 'mot_de_passe' : c.ressaisieAttendue ? 'ressaisie' : undefined;
  if (aFaire) return <p className="note note--warning">{raisonPresence(aFaire)}</p>;
  if (code) {
    return (
      <output
        className="presence__chiffres"
        aria-label="Code de présence"
        onCopy={refuser}
        onCut={refuser}
        onDragStart={refuser}
        onContextMenu={refuser}
      >
        {code}
      </output>
    );
  }
  return (
    <button
      type="button"
      className="button button--main tap"
      disabled={enCours !== null}
      onClick={(e) => {
        toucher(e);
        onVoir(c.id);
      }}
    >
      {enCours === c.id && <Icone role="attente" />}
      <span>Voir ce code</span>
    </button>
  );
}

const refuser = (e: SyntheticEvent) => e.preventDefault();

export function Fait({ label, principal, children }: { label: string; principal?: boolean; children: ReactNode }) {
  return (
    <div className={principal ? 'presence__fait presence__fait--principal' : 'presence__fait'}>
      <dt className="caps">{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}

/** Where a write was asked for, or a series opened. */
export function NomPoste({ serveur, nom }: Poste) {
  if (serveur) return 'Ordinateur serveur';
  return nom ? <Nom>{nom}</Nom> : 'Un autre poste';
}
