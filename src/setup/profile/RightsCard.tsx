import { useState } from 'react';
import { SmallButton } from '../../kit/Button';
import { vibrate } from '../../kit/gestures';
import { Icon } from '../../kit/icons';
import { Code, Num } from '../../kit/Num';
import type { GroupRights, ProfileRights } from './profileRights';

/** What the user may do, group by group. It only shows. */
export function RightsCard({ rights }: { rights: ProfileRights }) {
  const [all, setAll] = useState(false);
  const [unfolded, setUnfolded] = useState<string>();
  const groups = rights.groups.filter(({ granted }) => all || granted.length > 0);
  return (
    <section className="card card--rows">
      <div className="card__head">
        <Icon name="protected" className="is-brand" />
        <h2 className="card__title">Vos droits & permissions</h2>
        <SmallButton icon={all ? 'hide' : 'show'} onClick={() => setAll(!all)}>
          {all ? 'Actives' : 'Tout'}
        </SmallButton>
      </div>
      <p className="action__sub">
        {all
          ? 'Tous les droits du système (✓ accordés / · non accordés). Lecture seule.'
          : 'Seules les permissions accordées sont affichées. Pour voir tout, tapez « Tout ».'}
      </p>
      {groups.map((group) => {
        const { id } = group.group;
        return (
          <Group
            key={id}
            {...group}
            all={all}
            unfolded={id === unfolded}
            onTap={() => {
              vibrate(6);
              setUnfolded(id === unfolded ? undefined : id);
            }}
          />
        );
      })}
    </section>
  );
}

interface GroupProps extends GroupRights {
  all: boolean;
  unfolded: boolean;
  onTap: () => void;
}

function Group({ group, granted, all, unfolded, onTap }: GroupProps) {
  const { title, icon, color, permissions } = group;
  const n = granted.length;
  const total = permissions.length;
  const none = n === 0 ? ' profile__off' : '';
  return (
    <>
      <button type="button" className="action tap" aria-expanded={unfolded} onClick={onTap}>
        <span className={`tile tile--${color}${none}`}>
          <Icon name={icon} />
        </span>
        <span className="action__text">
          <span className="action__label">{title}</span>
          <span className="action__sub">{`${n} sur ${total} permissions`}</span>
        </span>
        <span className={`chip chip--${color}${none}`}>
          <Num>{`${n}/${total}`}</Num>
        </span>
        <Icon name={unfolded ? 'unfold' : 'next'} size={16} />
      </button>
      {unfolded && (
        <ul className="profile__rights">
          {(all ? permissions : granted).map((right) => {
            const isGranted = granted.includes(right);
            return (
              <li key={right.key} className={isGranted ? undefined : 'profile__denied'}>
                <Icon name={isGranted ? 'tick' : 'absent'} size={16} className={isGranted ? `is-${color}` : 'is-off'} />
                <span>{right.label}</span>
                <Code>{right.key}</Code>
              </li>
            );
          })}
        </ul>
      )}
    </>
  );
}
