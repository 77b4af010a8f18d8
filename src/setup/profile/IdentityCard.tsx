import { Icon } from '../../kit/icons';
import { Code, Name } from '../../kit/Num';
import type { MobileUser } from '../../link/session';
import { displayName, initials, shownRole } from './identity';

interface IdentityCardProps {
  user: MobileUser | null;
  rights: string;
  warehouses: string;
}

export function IdentityCard({ user, rights, warehouses }: IdentityCardProps) {
  const role = user?.role ? shownRole(String(user.role)) : undefined;
  const name = displayName(user);
  return (
    <section className="card card--pad">
      <div className="profile__row">
        <span className="profile__avatar" aria-hidden="true" data-zuvi-brut="">
          {initials(user)}
        </span>
        <div className="action__text">
          <h2 className="hero__name">{name ? <Name>{name}</Name> : 'Utilisateur'}</h2>
          <p className="action__sub">
            <Code>{`@${user?.username ?? ''}`}</Code>
          </p>
          {role && (
            <span className={role.tone ? `chip chip--${role.tone}` : 'chip'}>
              <Icon name="protected" size={14} />
              {role.label}
            </span>
          )}
        </div>
      </div>
      {role?.description && <p className="profile__description">{role.description}</p>}
      <dl className="profile__figures">
        <Figure title="Droits">{rights}</Figure>
        <Figure title="Entrepôts">{warehouses}</Figure>
        <Figure title="Connecté">Maintenant</Figure>
      </dl>
    </section>
  );
}

const Figure = ({ title, children }: { title: string; children: string }) => (
  <div>
    <dt className="caps">{title}</dt>
    <dd>{children}</dd>
  </div>
);
