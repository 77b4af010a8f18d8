import { useLocation } from 'react-router';
import { useAller } from '../kit/aller';
import { toucher } from '../kit/gestes';
import { Icone } from '../kit/icones';
import { getMachineId } from '../link/session';
import { isAdmin } from '../shell/droits';
import { codesNonExpires, masquerIdentifiant, type PresenceSerie } from './lecture';
import { pontEcranPresent } from './pontEcran';
import { useHorloge, usePresence } from './usePresence';
import './BandeauCodePresence.css';

const CHEMIN_CODE_PRESENCE = '/profil/code-presence';

/** Shown above every page while the server computer waits for an administrator's presence code. */
export function BandeauCodePresence({ actif = true }: { actif?: boolean }) {
  const { pathname } = useLocation();
  const aller = useAller();
  const { codes, series } = usePresence({ actif });
  const maintenant = useHorloge(actif && codes.length > 0, 20_000);
  if (!actif || pathname.startsWith(CHEMIN_CODE_PRESENCE)) return null;

  const avecEntree = pathname === '/profil' && isAdmin() && pontEcranPresent();
  return (
    <BandeauCodePresenceVue
      nombre={codesNonExpires(codes, maintenant).length}
      series={series}
      entree={avecEntree ? getMachineId().slice(-4) : null}
      onOuvrir={() => aller(CHEMIN_CODE_PRESENCE)}
    />
  );
}

interface VueProps {
  /** How many codes wait. */
  nombre: number;
  series: PresenceSerie[];
  /** The end of this phone's id, where the page itself offers the way to the codes. */
  entree: string | null;
  onOuvrir: () => void;
}

export function BandeauCodePresenceVue({ nombre, series, entree, onOuvrir }: VueProps) {
  const ouvrir = (e: React.MouseEvent) => {
    toucher(e);
    onOuvrir();
  };
  return (
    <>
      {(nombre > 0 || series.length > 0) && (
        <div className={`banner presence-bandeau ${nombre > 0 ? 'is-code' : 'is-serie'}`} role="status">
          <Icone role={nombre > 0 ? 'code' : 'cadenas-ouvert'} />
          <span className="presence-bandeau__texte">{nombre > 0 ? texteCodes(nombre) : texteSeries(series)}</span>
          <button type="button" className="small-button" onClick={ouvrir}>
            {nombre > 0 ? 'Voir le code' : 'Voir'}
          </button>
        </div>
      )}
      {entree !== null && (
        <button type="button" className="presence-entree tap" onClick={ouvrir}>
          <span className="tile tile--brand">
            <Icone role="code" />
          </span>
          <span className="action__text">
            <span className="action__label">Code de présence</span>
            <span className="action__sub">Ce téléphone : {masquerIdentifiant(entree)}</span>
          </span>
          <Icone role="suivant" className="is-muted" />
        </button>
      )}
    </>
  );
}

const texteCodes = (nombre: number): string =>
  nombre > 1 ? `${nombre} codes de présence vous attendent` : 'Un code de présence vous attend';

const texteSeries = (series: PresenceSerie[]): string =>
  series.length > 1
    ? `${series.length} séries ouvertes : Claude écrit sans code`
    : `Série ouverte : Claude écrit sans code jusqu’à ${series[0]?.jusquaHeure}`;
