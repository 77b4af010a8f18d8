import { useEffect } from 'react';
import { useLocation } from 'react-router';
import { SmallButton } from '../kit/Button';
import { onTap } from '../kit/gestures';
import { useGo } from '../kit/go';
import { Icon } from '../kit/icons';
import { getMachineId } from '../link/session';
import { logoutHooks } from '../shell/logoutHooks';
import { isAdmin } from '../shell/rights';
import { pontEcranPresent } from './pontEcran';
import { codesNonExpires, masquerIdentifiant, type PresenceSerie } from './reading';
import { leavePresence } from './requests';
import { useClock, usePresence } from './usePresence';
import './BandeauCodePresence.css';

const CHEMIN_CODE_PRESENCE = '/profil/code-presence';

/**
 * Shown above every page while the server computer waits for an administrator's presence code. The root holds it for the
 * life of the application, and with it the sign-out step of the presence codes.
 */
export function BandeauCodePresence({ actif = true }: { actif?: boolean }) {
  const { pathname } = useLocation();
  const go = useGo();
  const { codes, series } = usePresence({ actif });
  const now = useClock(actif && codes.length > 0, 20_000);
  useEffect(() => {
    logoutHooks.add(leavePresence);
    return () => void logoutHooks.delete(leavePresence);
  }, []);
  if (!actif || pathname.startsWith(CHEMIN_CODE_PRESENCE)) return null;

  const withEntry = pathname === '/profil' && isAdmin() && pontEcranPresent();
  return (
    <BandeauCodePresenceVue
      nombre={codesNonExpires(codes, now).length}
      series={series}
      entree={withEntry ? getMachineId().slice(-4) : null}
      onOuvrir={() => go(CHEMIN_CODE_PRESENCE)}
    />
  );
}

interface ViewProps {
  /** How many codes wait. */
  nombre: number;
  series: PresenceSerie[];
  /** The end of this phone's id, where the page itself offers the way to the codes. */
  entree: string | null;
  onOuvrir: () => void;
}

function BandeauCodePresenceVue({ nombre, series, entree, onOuvrir }: ViewProps) {
  return (
    <>
      {(nombre > 0 || series.length > 0) && (
        <div className={`banner presence-banner ${nombre > 0 ? 'is-code' : 'is-series'}`} role="status">
          <Icon name={nombre > 0 ? 'code' : 'open-lock'} />
          <span className="presence-banner__text">{nombre > 0 ? codesText(nombre) : seriesText(series)}</span>
          <SmallButton onClick={onOuvrir}>{nombre > 0 ? 'Voir le code' : 'Voir'}</SmallButton>
        </div>
      )}
      {entree !== null && (
        <button type="button" className="presence-entry tap" onClick={onTap(onOuvrir)}>
          <span className="tile tile--brand">
            <Icon name="code" />
          </span>
          <span className="action__text">
            <span className="action__label">Code de présence</span>
            <span className="action__sub">Ce téléphone : {masquerIdentifiant(entree)}</span>
          </span>
          <Icon name="next" className="is-muted" />
        </button>
      )}
    </>
  );
}

const codesText = (count: number): string =>
  count > 1 ? `${count} codes de présence vous attendent` : 'Un code de présence vous attend';

const seriesText = (series: PresenceSerie[]): string =>
  series.length > 1
    ? `${series.length} séries ouvertes : Claude écrit sans code`
    : `Série ouverte : Claude écrit sans code jusqu’à ${series[0]?.jusquaHeure}`;
