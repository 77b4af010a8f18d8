import { useState } from 'react';
import { vibrer } from '../kit/gestes';
import { Icone } from '../kit/icones';
import { Code, Num } from '../kit/Num';
import type { DroitsDuGroupe, DroitsDuProfil } from './droitsProfil';

/** What the user may do, group by group. It only shows. */
export function CarteDroits({ droits }: { droits: DroitsDuProfil }) {
  const [tout, setTout] = useState(false);
  const [deplie, setDeplie] = useState<string>();
  const groupes = droits.groupes.filter(({ accordes }) => tout || accordes.length > 0);
  return (
    <section className="card card--rows">
      <div className="card__head">
        <Icone role="protege" className="is-brand" />
        <h2 className="card__title">Vos droits & permissions</h2>
        <button
          type="button"
          className="small-button"
          onClick={() => {
            vibrer(8);
            setTout(!tout);
          }}
        >
          <Icone role={tout ? 'masquer' : 'afficher'} taille={16} />
          <span>{tout ? 'Actives' : 'Tout'}</span>
        </button>
      </div>
      <p className="action__sub">
        {tout
          ? 'Tous les droits du système (✓ accordés / · non accordés). Lecture seule.'
          : 'Seules les permissions accordées sont affichées. Pour voir tout, tapez « Tout ».'}
      </p>
      {groupes.map((groupe) => {
        const { id } = groupe.groupe;
        return (
          <Groupe
            key={id}
            {...groupe}
            tout={tout}
            deplie={id === deplie}
            onToucher={() => {
              vibrer(6);
              setDeplie(id === deplie ? undefined : id);
            }}
          />
        );
      })}
    </section>
  );
}

interface GroupeProps extends DroitsDuGroupe {
  tout: boolean;
  deplie: boolean;
  onToucher: () => void;
}

function Groupe({ groupe, accordes, tout, deplie, onToucher }: GroupeProps) {
  const { title, icon, color, permissions } = groupe;
  const n = accordes.length;
  const total = permissions.length;
  const aucun = n === 0 ? ' profil__eteint' : '';
  return (
    <>
      <button type="button" className="action tap" aria-expanded={deplie} onClick={onToucher}>
        <span className={`tile tile--${color}${aucun}`}>
          <Icone role={icon} />
        </span>
        <span className="action__text">
          <span className="action__label">{title}</span>
          <span className="action__sub">{`${n} sur ${total} permissions`}</span>
        </span>
        <span className={`chip chip--${color}${aucun}`}>
          <Num>{`${n}/${total}`}</Num>
        </span>
        <Icone role={deplie ? 'deplier' : 'suivant'} taille={16} />
      </button>
      {deplie && (
        <ul className="profil__droits">
          {(tout ? permissions : accordes).map((droit) => {
            const accorde = accordes.includes(droit);
            return (
              <li key={droit.key} className={accorde ? undefined : 'profil__refuse'}>
                <Icone
                  role={accorde ? 'valider' : 'absent'}
                  taille={16}
                  className={accorde ? `is-${color}` : 'is-off'}
                />
                <span>{droit.label}</span>
                <Code>{droit.key}</Code>
              </li>
            );
          })}
        </ul>
      )}
    </>
  );
}
