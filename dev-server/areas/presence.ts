/*
 * Presence holds codes and series in memory and tells an administrator's phone about them by long
 * polling. The phone sends the version it knows: if it is out of date it gets the news at once,
 * otherwise the request stays open until something changes or its time runs out. Whatever alters
 * the two maps must then call changed, which raises the version and answers the open requests.
 * Times come from one shifted clock, so a server clock that is wrong can be played through.
 */
import { randomInt, randomUUID } from 'node:crypto';
import type { Call, Office } from '../area';
import { refuse } from '../refusal';

/** The longest that a phone's question about news stays open. */
const LONGEST_WAIT_S = 20;
const CODE_LIFE_MS = 5 * 60_000;
const SERIES_LIFE_MS = 15 * 60_000;

/**
 * What a phone may see of a code. The digits are kept beside it in the map and leave only through
 * reveal.
 */
interface PresenceCode {
  id: string;
  source: string;
  objet: string;
  jeton: string;
  poste: { serveur: boolean; nom: string };
  emisAt: string;
  expiresAt: string;
  essaisRestants: number;
  montant?: number;
  motDePasseAttendu?: true;
  ressaisieAttendue?: true;
}

/** Writes that wait at the server computer for an administrator's code, shown on his phone over the Wi-Fi alone. */
export function presence({ call, clock }: Office) {
  const codes = new Map<string, PresenceCode & { code: string }>();
  const series = new Map<string, Record<string, unknown> & { id: string; jusqua: string }>();
  // One function for each open request; calling it answers that request.
  const waiting = new Set<() => void>();
  let version = 1;
  let clockGapMs = 0;

  // The ISO strings are all in UTC and of one form, so comparing them as text compares the times.
  const at = (ms = 0) => new Date(clock.now() + clockGapMs + ms).toISOString();
  // Call it after the maps are altered, because each wake reads the news immediately. The copy is
  // needed since a wake removes itself from the set.
  const changed = () => {
    version++;
    for (const wake of [...waiting]) wake();
  };
  // Expired entries are filtered out on reading and stay in the map. Expiry raises no version, so
  // a waiting phone learns of it with its next answer.
  const live = <T>(all: Map<string, T>, end: (one: T) => string) => [...all.values()].filter((one) => end(one) > at());

  const checkReader = ({ user, route }: Pick<Call, 'user' | 'route'>) => {
    if (user.role.trim() !== 'admin') refuse(403, 'Insufficient permissions');
    if (route !== 'wifi') refuse(403, 'internet');
  };

  // The digits are taken out of each code here, so that a list of news never carries them.
  const news = () => ({
    ok: true,
    version,
    maintenant: at(),
    codes: live(codes, (code) => code.expiresAt).map(({ code, ...shown }) => shown),
    series: live(series, (one) => one.jusqua),
  });

  // An unknown code and an expired one look the same to the phone. A code that awaits a password
  // or a second entry is refused without its digits.
  const reveal = (id: string) => {
    const found = codes.get(id);
    if (!found || found.expiresAt <= at()) refuse(404, 'inconnu');
    if (found.motDePasseAttendu) refuse(409, 'mot_de_passe');
    if (found.ressaisieAttendue) refuse(409, 'ressaisie');
    return { ok: true, id, code: found.code, expiresAt: found.expiresAt };
  };

  call('GET /presence/telephone', (request) => {
    checkReader(request);
    const { query } = request;
    if (query.has('voir')) return reveal(query.get('voir')!);
    // A missing version becomes -1 and never matches, so a phone's first question is answered at
    // once.
    if (Number(query.get('version') ?? -1) !== version) return news();

    // A wish for 60 seconds is cut to 20; a missing or unreadable one becomes 0.
    const seconds = Math.min(Number(query.get('attendre')) || 0, LONGEST_WAIT_S);
    return new Promise((answer) => {
      // Runs on a change or when the timer ends, whichever is first. It leaves the set and cancels
      // the timer, so the other cannot answer again.
      const wake = () => {
        waiting.delete(wake);
        forget();
        answer(news());
      };
      const forget = clock.after(seconds * 1_000, wake);
      waiting.add(wake);
    });
  });

  call('POST /presence/telephone/pas-moi', (request) => {
    checkReader(request);
    codes.clear();
    series.clear();
    changed();
    return { ok: true };
  });

  call<{ serie: string }>('POST /presence/telephone/fermer-serie', (request) => {
    checkReader(request);
    series.delete(request.body.serie);
    changed();
    return { ok: true };
  });

  call('POST /presence/lecteurs/deconnexion', () => ({}));

  return {
    /** A write asks for a code. */
    ask(fields: Partial<PresenceCode> & { lifeMs?: number } = {}) {
      // lifeMs is taken out so that it is not stored with the code. The given fields are laid over
      // the defaults last, so they also override expiresAt.
      const { lifeMs = CODE_LIFE_MS, ...given } = fields;
      const code = {
        id: randomUUID(),
        source: 'connecteur',
        objet: 'Valider le transfert de caisse',
        jeton: randomUUID().slice(0, 4),
        poste: { serveur: true, nom: 'Bureau' },
        emisAt: at(),
        expiresAt: at(lifeMs),
        essaisRestants: 3,
        montant: 250_000,
        code: String(randomInt(1_000_000)).padStart(6, '0'),
        ...given,
      };
      codes.set(code.id, code);
      changed();
      return code;
    },
    /** For a while, writes need no code. */
    openSeries(lifeMs = SERIES_LIFE_MS) {
      // By default a series runs for 15 minutes and its max lies at 60. The two hour fields are
      // cut from the ISO string, so "2027-01-14T08:15:00.000Z" gives "08:15" in UTC.
      const one = {
        id: randomUUID(),
        jeton: randomUUID().slice(0, 4),
        poste: { serveur: false, nom: 'Poste 2' },
        ouverteA: at(),
        jusqua: at(lifeMs),
        jusquaHeure: at(lifeMs).slice(11, 16),
        max: at(4 * lifeMs),
        maxHeure: at(4 * lifeMs).slice(11, 16),
        n: 1,
      };
      series.set(one.id, one);
      changed();
      return one;
    },
    /** The server computer's clock goes wrong by this much; below 0 it is behind the phone's. */
    setClockGap(ms: number) {
      // Times already stored stay as they are: a gap of 600,000 puts the clock ten minutes ahead
      // and ends a fresh five-minute code. Open requests are not woken.
      clockGapMs = ms;
    },
  };
}
