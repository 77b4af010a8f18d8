/**
 * Whatever the server computer, the relay or a transport says when something fails becomes a French sentence here,
 * and no address, path, token or stack trace reaches the screen.
 *
 * A text can be of any length: every pattern below reads it once. A pattern that starts with a repetition is held to
 * the beginning of a word by a look-behind, or it would read the rest of the text again from each letter.
 */

export const msgSessionExpiree = 'Session expirée, reconnectez-vous';
const msgPosteDeconnecte = 'Poste serveur déconnecté du relai : nouvel essai dans un instant';
const msgPosteTropLent = 'Le poste serveur n’a pas répondu à temps : réessayez dans un instant';
const msgTropDeDemandes = 'Trop de demandes en même temps : patientez quelques secondes puis réessayez';

/** What the server computer and the relay are known to answer; the first match counts. */
const REPONSES_CONNUES: [RegExp, string][] = [
  [/^invalid credentials\.?$/i, 'Identifiant ou mot de passe incorrect'],
  [
    /^invalid pin\.?$/i,
    'Code PIN incorrect : vérifiez-le sur le poste serveur (Paramètres › Préférences › Mode réseau)',
  ],
  [/^(?:too many login attempts|too many pairing attempts)/i, "Trop d'essais : attendez une minute puis réessayez"],
  [/^username and password required\.?$/i, 'Saisissez l’identifiant et le mot de passe'],
  [/^machineid and pin required\.?$/i, 'Saisissez le code PIN du poste serveur'],
  [/^account is disabled\.?$/i, 'Ce compte est désactivé. Demandez à un administrateur de le réactiver.'],
  [/^server disconnected/i, msgPosteDeconnecte],
  [/^gateway timeout/i, msgPosteTropLent],
  [/^too many requests/i, msgTropDeDemandes],
  [
    /^local server error/i,
    'Le poste serveur ne répond pas (éteint ou en cours de démarrage) : réessayez dans un instant',
  ],
  [/^insufficient permissions\.?$/i, 'Vous n’avez pas le droit de faire cela : prévenez le responsable'],
  [
    /^server is not in network mode\.?$/i,
    'Le poste serveur n’est pas en mode réseau : activez-le dans Paramètres › Préférences › Mode réseau',
  ],
  [/^authentication required\.?$/i, msgSessionExpiree],
  [
    /^(?:client not authorized|invalid pairing token|pairing token required)\.?$/i,
    'Ce téléphone n’est pas (ou plus) appairé au serveur : saisissez le PIN du poste serveur',
  ],
];

/** Whether the server computer refuses the phone itself: it does not know it, or no longer. */
export const refuseTelephone = (texte: string): boolean =>
  /^(?:client not authorized|invalid pairing token|pairing token required)$/i.test(texte.trim());

/** The French message for a failed request, from its status (0: no answer) and the text that came with it. */
export function messageErreurApi(status: number, texte?: unknown): string {
  const recu = typeof texte === 'string' ? texte.trim() : '';
  if (!recu) return messageDuStatut(status);
  const connue = REPONSES_CONNUES.find(([motif]) => motif.test(recu));
  if (connue) return connue[1];
  if (status === 502 && /disconnect|bad gateway|unavailable/i.test(recu)) return msgPosteDeconnecte;
  return masquerDetailsTechniques(recu);
}

function messageDuStatut(status: number): string {
  if (status === 502) return msgPosteDeconnecte;
  if (status === 504) return msgPosteTropLent;
  if (status === 429) return msgTropDeDemandes;
  return `Erreur du serveur (code ${status})`;
}

/** The French message that a server error body brings along. */
export function messageServeur(corps: unknown): string | undefined {
  if (typeof corps !== 'object' || corps === null) return undefined;
  const { messageFr, message } = corps as { messageFr?: unknown; message?: unknown };
  return [messageFr, message].find((texte) => typeof texte === 'string');
}

const MOTS_MASQUAGE = {
  phraseReseau: 'Service ZUVI injoignable : vérifiez la connexion, puis réessayez.',
  phraseDelai: 'Délai dépassé : le service ZUVI n’a pas répondu à temps. Réessayez.',
  phraseBase: 'Base de données occupée : réessayez dans un instant.',
  phraseDisque: 'Disque plein : libérez de la place, puis réessayez.',
  phraseTechnique:
    'Erreur technique : l’opération n’a pas abouti. Réessayez ; si cela continue, contactez l’assistance.',
  courtReseau: 'service injoignable',
  courtDelai: 'délai dépassé',
  courtBase: 'base de données occupée',
  courtDisque: 'disque plein',
  courtTechnique: 'erreur technique',
  service: 'le service ZUVI',
  poste: 'ce poste',
  emplacement: 'cet emplacement',
  base: 'la base de données',
  reglage: 'un réglage interne',
  jeton: 'une clé masquée',
};

// The server computer's own surroundings, as its messages name them. Reserved names stand where a company has its own.
/** Hosts that run ZUVI's services. */
const DOMAINES_SERVICE = ['zuvi.invalid', 'hebergement.example', 'depot-code.example'];
/** Sites that a message may send the user to. */
const DOMAINES_GARDES = ['zuvi.example', 'paiement.example', 'assistant.example'];
const BASE_SERVEUR = /\bzuvi_data(?:\.db)?\b/g;
const REGLAGES_INTERNES = /\b(?:(?:ZUVI|VITE)_[A-Z\d_]+|DB_PATH|API_PORT|HTTPS_PORT|NODE_ENV)\b/g;
const PROGRAMME_SERVEUR = /node_modules|zuvi-poste\.pack|\w\.(?:[cm]?js|jsx|tsx?):\d|heap out of memory/;

/** The kinds of technical failure and what gives them away. Their order decides which one is worded first. */
const CLASSES_TECHNIQUES = [
  {
    jetons: /\b(?:ETIMEDOUT|ESOCKETTIMEDOUT|ERR_TIMED_OUT|ERR_CONNECTION_TIMED_OUT|UND_ERR_CONNECT_TIMEOUT)\b/,
    phrase: MOTS_MASQUAGE.phraseDelai,
    court: MOTS_MASQUAGE.courtDelai,
  },
  {
    jetons: unDe(
      /\b(?:ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ECONNABORTED|EHOSTUNREACH|ENETUNREACH|ENETDOWN|EPIPE|EPROTO)\b/,
      /\b(?:ERR_(?:CONNECTION|NETWORK|TLS)_[A-Z_]+|ERR_NAME_NOT_RESOLVED|ERR_INTERNET_DISCONNECTED)\b/,
      /\b(?:DEPTH_ZERO_SELF_SIGNED_CERT|UNABLE_TO_VERIFY_LEAF_SIGNATURE)\b|net::ERR_[A-Z_]+/,
      /getaddrinfo|fetch failed|Failed to fetch|NetworkError|Network request failed|Load failed|socket hang up/,
      /self[ -]signed certificate|Unexpected server response/,
    ),
    phrase: MOTS_MASQUAGE.phraseReseau,
    court: MOTS_MASQUAGE.courtReseau,
  },
  {
    jetons: /\bSQLITE_(?:BUSY|LOCKED)\w*|database is locked/,
    phrase: MOTS_MASQUAGE.phraseBase,
    court: MOTS_MASQUAGE.courtBase,
  },
  {
    jetons: /\b(?:ENOSPC|SQLITE_FULL)\b|no space left on device/,
    phrase: MOTS_MASQUAGE.phraseDisque,
    court: MOTS_MASQUAGE.courtDisque,
  },
  {
    jetons: unDe(
      /\bSQLITE_[A-Z_]+\b|SqliteError|constraint failed|no such (?:table|column|function|index|savepoint)/,
      /has no column named|near "[^"]*": syntax error|database disk image is malformed/,
      /\b(?:ENOENT|EACCES|EPERM|EBUSY|EEXIST|EISDIR|ENOTDIR|ENOTEMPTY|EMFILE|ENFILE|EROFS|EADDRINUSE|ERR_[A-Z_]{4,})\b/,
      PROGRAMME_SERVEUR,
      /\b(?:Type|Reference|Syntax|Range|Eval|URI|Aggregate)Error\b|Cannot (?:read|set) propert(?:y|ies) of/,
      /is not (?:a function|defined|iterable|a constructor)|Maximum call stack size exceeded/,
      /Unexpected (?:token|end of JSON input|non-whitespace character)|in JSON at position/,
    ),
    phrase: MOTS_MASQUAGE.phraseTechnique,
    court: MOTS_MASQUAGE.courtTechnique,
  },
];

const DOSSIERS = '(?:Users|home|tmp|var|usr|opt|private|mnt|root)';
/** Inside a character class: what ends an address or a path in running text. */
const GUILLEMETS = `'"\`‘’“”«»<>`;
const FIN_CHEMIN = `${GUILLEMETS}|?*:,;)`;

const HOTES_SERVICE = new RegExp(
  `(?<![\\w@.-])(?:[\\w-]+\\.)*(?:${DOMAINES_SERVICE.join('|').replace(/\./g, '\\.')})(?![\\w-]|\\.\\w)`,
);
const SIGNES_TECHNIQUES = unDe(
  /:\/\/|:\\|\\\\|localhost|\[::1\]|\b\d{1,3}(?:\.\d{1,3}){3}\b|Bearer\s|eyJ[\w-]{8}/,
  new RegExp(`/${DOSSIERS}/`),
  BASE_SERVEUR,
  REGLAGES_INTERNES,
  HOTES_SERVICE,
  ...CLASSES_TECHNIQUES.map(({ jetons }) => jetons),
);
const TEXTE_FRANCAIS =
  /[àâçéèêëîïôûùœ’«»]|\b(?:les?|la|du|des|une?|est|sont|pas|dans|pour|sur|avec|impossible|erreur|serveur|service|fichier|dossier|adresse)\b/i;

/** From the first line break before "at …" on. */
const TRACE = /(?<!\s)([^\S\r\n]*)[\r\n]\s*at\s+\S[\s\S]*/;
const PORTEUR = /Bearer\s+[\w.~+/=-]+/g;
const JETON_WEB = /(?<![\w-])(?=[\w-]+\.[\w-]{8,}\.)([\w-]*?)eyJ[\w-]{8,}\.[\w-]+\.[\w-]*/g;
const URLS = new RegExp(`(?:https?|wss?|file)://(?:\\[[\\da-f:.]+\\])?[^\\s${GUILLEMETS})\\]]*`, 'gi');
const HOTES_NUS = new RegExp(`${HOTES_SERVICE.source}(?::\\d+)?(?:/[^\\s${GUILLEMETS})\\]]*)?`, 'g');
const CHEMINS = new RegExp(
  unDe(
    new RegExp(`(?<![\\w/])[A-Za-z]:\\\\(?:[^\\\\\\r\\n${FIN_CHEMIN}]*\\\\)*[^\\\\\\s${FIN_CHEMIN}]*`),
    new RegExp(`(?<![\\w\\\\])\\\\\\\\[\\w.$-]+\\\\[^\\s${FIN_CHEMIN}]*`),
    new RegExp(`(?<![\\w./-])/${DOSSIERS}/[^\\s${FIN_CHEMIN}]*`),
  ),
  'g',
);
const CE_POSTE = /(?<![\w.-])(?:localhost|\[::1\])(?::\d+)?(?![\w-])/g;
const ADRESSES_IP = /(?<![\w.])(\d{1,3}(?:\.\d{1,3}){3})(?::\d+)?(?!\.?\d)/g;

/** The text without technical details. A text that shows none, or a value that is no text, comes back unchanged. */
export function masquerDetailsTechniques<T>(recu: T): T | string {
  if (typeof recu !== 'string' || recu.length < 6 || !SIGNES_TECHNIQUES.test(recu)) return recu;
  const francais = TEXTE_FRANCAIS.test(recu);

  const sansJetons = recu
    .replace(TRACE, '$1')
    .replace(PORTEUR, MOTS_MASQUAGE.jeton)
    .replace(JETON_WEB, `$1${MOTS_MASQUAGE.jeton}`);
  const sansUrls = sansJetons
    .replace(URLS, masquerUrl)
    .replace(HOTES_NUS, (hote) => MOTS_MASQUAGE.service + ponctuation(hote));
  if (sansUrls !== sansJetons && !francais) return MOTS_MASQUAGE.phraseReseau;

  const sansChemins = sansUrls.replace(CHEMINS, MOTS_MASQUAGE.emplacement);
  if (sansChemins !== sansUrls && !francais && !CLASSES_TECHNIQUES.some(({ jetons }) => jetons.test(recu))) {
    return MOTS_MASQUAGE.phraseTechnique;
  }

  return direPannes(
    sansChemins
      .replace(BASE_SERVEUR, MOTS_MASQUAGE.base)
      .replace(CE_POSTE, MOTS_MASQUAGE.poste)
      .replace(REGLAGES_INTERNES, MOTS_MASQUAGE.reglage)
      .replace(ADRESSES_IP, masquerAdresseIp),
  );
}

function masquerUrl(url: string): string {
  const fin = ponctuation(url);
  const adresse = url.slice(0, url.length - fin.length);
  const hote = (/^\w+:\/\/(?:[^/?#]*@)?(\[[^\]]*\]|[^/:?#]*)/.exec(adresse)?.[1] ?? '').toLowerCase();
  const surUnDomaine = (domaines: string[]) => domaines.some((d) => hote === d || hote.endsWith(`.${d}`));
  const portee = porteeIp(hote);

  if (/^file:/i.test(adresse)) return MOTS_MASQUAGE.emplacement + fin;
  if (surUnDomaine(DOMAINES_SERVICE)) return MOTS_MASQUAGE.service + fin;
  if (surUnDomaine(DOMAINES_GARDES) || portee === 'reseau' || hote.endsWith('.local')) return url;
  const cePoste = portee === 'poste' || hote === 'localhost' || hote === '[::1]';
  return (cePoste ? MOTS_MASQUAGE.poste : MOTS_MASQUAGE.service) + fin;
}

/** The sentence's own punctuation at the end of an address. */
const ponctuation = (adresse: string) => adresse.slice(sansFin(adresse, '.,;:!').length);

function masquerAdresseIp(trouvee: string, adresse: string): string {
  const portee = porteeIp(adresse);
  if (portee === 'poste') return MOTS_MASQUAGE.poste;
  return portee === 'internet' ? MOTS_MASQUAGE.service : trouvee;
}

/** Where an IPv4 address leads: this machine, the network around it, or beyond; nothing when it is none. */
function porteeIp(adresse: string): 'poste' | 'reseau' | 'internet' | undefined {
  const nombres = adresse.split('.');
  if (nombres.length !== 4 || !nombres.every((nombre) => /^\d{1,3}$/.test(nombre) && Number(nombre) <= 255)) {
    return undefined;
  }
  if (nombres[0] === '127') return 'poste';
  return /^(?:10|192\.168|169\.254|172\.(?:1[6-9]|2\d|3[01]))\./.test(adresse) ? 'reseau' : 'internet';
}

/** Words each technical failure plainly: as a whole sentence when the text says nothing else, else within its words. */
function direPannes(texte: string): string {
  let reste = texte;
  for (let passe = 0; passe < 6; passe++) {
    const classe = CLASSES_TECHNIQUES.find(({ jetons }) => jetons.test(reste));
    if (!classe) break;
    const [avant, apres] = autourDeLaPanne(reste, classe.jetons.exec(reste)!);
    if (neDitRien(avant) && !/[\p{L}\d]/u.test(apres)) return classe.phrase;
    reste = avant + classe.court + apres;
  }
  return reste;
}

/** What stands before and after the clause of a technical token. */
function autourDeLaPanne(texte: string, jeton: RegExpExecArray): [string, string] {
  let debut = jeton.index;
  while (debut > 0 && !'(«“"\r\n'.includes(texte[debut - 1]!) && !texte.startsWith(': ', debut - 2)) debut--;
  while (texte[debut] === ' ') debut++;
  const finJeton = jeton.index + jeton[0].length;
  const [suite = ''] = texte.slice(finJeton).split(/[)»”"\r\n]/, 1);
  return [texte.slice(0, debut), texte.slice(finJeton + sansFin(suite, ' .').length)];
}

/** The opening words that a program puts before any failure, closed by ":". */
const AMORCE =
  /^(?:Uncaught |Unhandled )?(?:\w*Error|Error invoking remote method(?: '[^']*')?[^:]*|WebSocket(?: error)?|[Cc]annot reach server|(?:[Ss]end|[Rr]equest|[Cc]onnection|[Rr]elay) failed|[Cc]onnection (?:lost|error)|[Rr]elay error|[Cc]onnect|[Rr]ead|[Ww]rite|[Ff]ailed(?: \w+)*)[\s:'"-]*(?:\w*Error[\s:]+)*$/;

/** Whether the words before a technical failure add nothing to it. A longer first line has something of its own. */
function neDitRien(avant: string): boolean {
  const [ligne = ''] = sansFin(avant, ' \t\r\n\u00a0\u202f:("«“-')
    .trimStart()
    .split(/[\r\n]/, 1);
  return ligne.length <= 200 && (!ligne || AMORCE.test(`${ligne}:`));
}

function sansFin(texte: string, signes: string): string {
  let fin = texte.length;
  while (fin > 0 && signes.includes(texte[fin - 1]!)) fin--;
  return texte.slice(0, fin);
}

function unDe(...motifs: RegExp[]): RegExp {
  return new RegExp(motifs.map(({ source }) => source).join('|'));
}
