import { Icone } from '../kit/icones';
import { Code, Nom } from '../kit/Num';
import type { MobileUser } from '../link/session';
import { initiales, roleAffiche } from './identite';

interface CarteIdentiteProps {
  user: MobileUser | null;
  droits: string;
  entrepots: string;
}

export function CarteIdentite({ user, droits, entrepots }: CarteIdentiteProps) {
  const role = user?.role ? roleAffiche(user.role) : undefined;
  return (
    <section className="card card--pad">
      <div className="profil__ligne">
        <span className="profil__avatar" aria-hidden="true" data-zuvi-brut="">
          {initiales(user ?? {})}
        </span>
        <div className="action__text">
          <h2 className="hero__name">
            {user?.fullName || user?.username ? <Nom>{user.fullName || user.username}</Nom> : 'Utilisateur'}
          </h2>
          <p className="action__sub">
            <Code>{`@${user?.username ?? ''}`}</Code>
          </p>
          {role && (
            <span className={role.ton ? `chip chip--${role.ton}` : 'chip'}>
              <Icone role="protege" taille={14} />
              {role.label}
            </span>
          )}
        </div>
      </div>
      {role?.description && <p className="profil__description">{role.description}</p>}
      <dl className="profil__chiffres">
        <Chiffre titre="Droits">{droits}</Chiffre>
        <Chiffre titre="Entrepôts">{entrepots}</Chiffre>
        <Chiffre titre="Connecté">Maintenant</Chiffre>
      </dl>
    </section>
  );
}

const Chiffre = ({ titre, children }: { titre: string; children: string }) => (
  <div>
    <dt className="caps">{titre}</dt>
    <dd>{children}</dd>
  </div>
);
