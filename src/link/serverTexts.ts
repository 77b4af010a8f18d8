/*
 * Whatever the server computer, the relay or a transport says when something fails becomes a French sentence here,
 * and no address, path, token or stack trace reaches the screen.
 *
 * A text can be of any length: every pattern below reads it once. A pattern that starts with a repetition is held to
 * the beginning of a word by a look-behind, or it would read the rest of the text again from each letter.
 */

export const msgSessionExpired = 'Session expirée, reconnectez-vous';
const msgServerDisconnected = 'Poste serveur déconnecté du relai : nouvel essai dans un instant';
const msgServerTooSlow = 'Le poste serveur n’a pas répondu à temps : réessayez dans un instant';
const msgTooManyRequests = 'Trop de demandes en même temps : patientez quelques secondes puis réessayez';

/** What the server computer and the relay are known to answer; the first match counts. */
const KNOWN_ANSWERS: [RegExp, string][] = [
  [/^invalid credentials\.?$/i, 'Identifiant ou mot de passe incorrect'],
  [
    /^invalid pin\.?$/i,
    'Code PIN incorrect : vérifiez-le sur le poste serveur (Paramètres › Préférences › Mode réseau)',
  ],
  [/^(?:too many login attempts|too many pairing attempts)/i, "Trop d'essais : attendez une minute puis réessayez"],
  [/^username and password required\.?$/i, 'Saisissez l’identifiant et le mot de passe'],
  [/^machineid and pin required\.?$/i, 'Saisissez le code PIN du poste serveur'],
  [/^account is disabled\.?$/i, 'Ce compte est désactivé. Demandez à un administrateur de le réactiver.'],
  [/^server disconnected/i, msgServerDisconnected],
  [/^gateway timeout/i, msgServerTooSlow],
  [/^too many requests/i, msgTooManyRequests],
  [
    /^local server error/i,
    'Le poste serveur ne répond pas (éteint ou en cours de démarrage) : réessayez dans un instant',
  ],
  [/^insufficient permissions\.?$/i, 'Vous n’avez pas le droit de faire cela : prévenez le responsable'],
  [
    /^server is not in network mode\.?$/i,
    'Le poste serveur n’est pas en mode réseau : activez-le dans Paramètres › Préférences › Mode réseau',
  ],
  [/^authentication required\.?$/i, msgSessionExpired],
  [
    /^(?:client not authorized|invalid pairing token|pairing token required)\.?$/i,
    'Ce téléphone n’est pas (ou plus) appairé au serveur : saisissez le PIN du poste serveur',
  ],
];

/** Whether the server computer refuses the phone itself: it does not know it, or no longer. */
export const refusesPhone = (text: string): boolean =>
  /^(?:client not authorized|invalid pairing token|pairing token required)$/i.test(text.trim());

/** The French message for a failed request, from its status (0: no answer) and the text that came with it. */
export function messageErreurApi(status: number, text?: unknown): string {
  const received = typeof text === 'string' ? text.trim() : '';
  if (!received) return messageForStatus(status);
  const known = KNOWN_ANSWERS.find(([pattern]) => pattern.test(received));
  if (known) return known[1];
  if (status === 502 && /disconnect|bad gateway|unavailable/i.test(received)) return msgServerDisconnected;
  return masquerDetailsTechniques(received);
}

function messageForStatus(status: number): string {
  if (status === 502) return msgServerDisconnected;
  if (status === 504) return msgServerTooSlow;
  if (status === 429) return msgTooManyRequests;
  return `Erreur du serveur (code ${status})`;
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
const SERVICE_DOMAINS = ['zuvi.invalid', 'hebergement.example', 'depot-code.example'];
/** Sites that a message may send the user to. */
const KEPT_DOMAINS = ['zuvi.example', 'paiement.example', 'assistant.example'];
const SERVER_DATABASE = /\bzuvi_data(?:\.db)?\b/g;
const INTERNAL_SETTINGS = /\b(?:(?:ZUVI|VITE)_[A-Z\d_]+|DB_PATH|API_PORT|HTTPS_PORT|NODE_ENV)\b/g;
const SERVER_PROGRAM = /node_modules|zuvi-poste\.pack|\w\.(?:[cm]?js|jsx|tsx?):\d|heap out of memory/;

/** The kinds of technical failure and what gives them away. Their order decides which one is worded first. */
const CLASSES_TECHNIQUES = [
  {
    tokens: /\b(?:ETIMEDOUT|ESOCKETTIMEDOUT|ERR_TIMED_OUT|ERR_CONNECTION_TIMED_OUT|UND_ERR_CONNECT_TIMEOUT)\b/,
    phrase: MOTS_MASQUAGE.phraseDelai,
    court: MOTS_MASQUAGE.courtDelai,
  },
  {
    tokens: oneOf(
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
    tokens: /\bSQLITE_(?:BUSY|LOCKED)\w*|database is locked/,
    phrase: MOTS_MASQUAGE.phraseBase,
    court: MOTS_MASQUAGE.courtBase,
  },
  {
    tokens: /\b(?:ENOSPC|SQLITE_FULL)\b|no space left on device/,
    phrase: MOTS_MASQUAGE.phraseDisque,
    court: MOTS_MASQUAGE.courtDisque,
  },
  {
    tokens: oneOf(
      /\bSQLITE_[A-Z_]+\b|SqliteError|constraint failed|no such (?:table|column|function|index|savepoint)/,
      /has no column named|near "[^"]*": syntax error|database disk image is malformed/,
      /\b(?:ENOENT|EACCES|EPERM|EBUSY|EEXIST|EISDIR|ENOTDIR|ENOTEMPTY|EMFILE|ENFILE|EROFS|EADDRINUSE|ERR_[A-Z_]{4,})\b/,
      SERVER_PROGRAM,
      /\b(?:Type|Reference|Syntax|Range|Eval|URI|Aggregate)Error\b|Cannot (?:read|set) propert(?:y|ies) of/,
      /is not (?:a function|defined|iterable|a constructor)|Maximum call stack size exceeded/,
      /Unexpected (?:token|end of JSON input|non-whitespace character)|in JSON at position/,
    ),
    phrase: MOTS_MASQUAGE.phraseTechnique,
    court: MOTS_MASQUAGE.courtTechnique,
  },
];

const FOLDERS = '(?:Users|home|tmp|var|usr|opt|private|mnt|root)';
/** Inside a character class: what ends an address or a path in running text. */
const QUOTES = `'"\`‘’“”«»<>`;
const PATH_END = `${QUOTES}|?*:,;)`;

const SERVICE_HOSTS = new RegExp(
  `(?<![\\w@.-])(?:[\\w-]+\\.)*(?:${SERVICE_DOMAINS.join('|').replace(/\./g, '\\.')})(?![\\w-]|\\.\\w)`,
);
const TECHNICAL_SIGNS = oneOf(
  /:\/\/|:\\|\\\\|localhost|\[::1\]|\b\d{1,3}(?:\.\d{1,3}){3}\b|Bearer\s|eyJ[\w-]{8}/,
  new RegExp(`/${FOLDERS}/`),
  SERVER_DATABASE,
  INTERNAL_SETTINGS,
  SERVICE_HOSTS,
  ...CLASSES_TECHNIQUES.map(({ tokens }) => tokens),
);
const FRENCH_TEXT =
  /[àâçéèêëîïôûùœ’«»]|\b(?:les?|la|du|des|une?|est|sont|pas|dans|pour|sur|avec|impossible|erreur|serveur|service|fichier|dossier|adresse)\b/i;

/** From the first line break before "at …" on. */
const TRACE = /(?<!\s)([^\S\r\n]*)[\r\n]\s*at\s+\S[\s\S]*/;
const BEARER = /Bearer\s+[\w.~+/=-]+/g;
const WEB_TOKEN = /(?<![\w-])(?=[\w-]+\.[\w-]{8,}\.)([\w-]*?)eyJ[\w-]{8,}\.[\w-]+\.[\w-]*/g;
const URLS = new RegExp(`(?:https?|wss?|file)://(?:\\[[\\da-f:.]+\\])?[^\\s${QUOTES})\\]]*`, 'gi');
const BARE_HOSTS = new RegExp(`${SERVICE_HOSTS.source}(?::\\d+)?(?:/[^\\s${QUOTES})\\]]*)?`, 'g');
const CHEMINS = new RegExp(
  oneOf(
    new RegExp(`(?<![\\w/])[A-Za-z]:\\\\(?:[^\\\\\\r\\n${PATH_END}]*\\\\)*[^\\\\\\s${PATH_END}]*`),
    new RegExp(`(?<![\\w\\\\])\\\\\\\\[\\w.$-]+\\\\[^\\s${PATH_END}]*`),
    new RegExp(`(?<![\\w./-])/${FOLDERS}/[^\\s${PATH_END}]*`),
  ),
  'g',
);
const THIS_MACHINE = /(?<![\w.-])(?:localhost|\[::1\])(?::\d+)?(?![\w-])/g;
const IP_ADDRESSES = /(?<![\w.])(\d{1,3}(?:\.\d{1,3}){3})(?::\d+)?(?!\.?\d)/g;

/** The text without technical details. A text that shows none, or a value that is no text, comes back unchanged. */
export function masquerDetailsTechniques<T>(received: T): T | string {
  if (typeof received !== 'string' || received.length < 6 || !TECHNICAL_SIGNS.test(received)) return received;
  const isFrench = FRENCH_TEXT.test(received);

  const withoutTokens = received
    .replace(TRACE, '$1')
    .replace(BEARER, MOTS_MASQUAGE.jeton)
    .replace(WEB_TOKEN, `$1${MOTS_MASQUAGE.jeton}`);
  const withoutUrls = withoutTokens
    .replace(URLS, maskUrl)
    .replace(BARE_HOSTS, (host) => MOTS_MASQUAGE.service + punctuation(host));
  if (withoutUrls !== withoutTokens && !isFrench) return MOTS_MASQUAGE.phraseReseau;

  const withoutPaths = withoutUrls.replace(CHEMINS, MOTS_MASQUAGE.emplacement);
  if (withoutPaths !== withoutUrls && !isFrench && !CLASSES_TECHNIQUES.some(({ tokens }) => tokens.test(received))) {
    return MOTS_MASQUAGE.phraseTechnique;
  }

  return wordFailures(
    withoutPaths
      .replace(SERVER_DATABASE, MOTS_MASQUAGE.base)
      .replace(THIS_MACHINE, MOTS_MASQUAGE.poste)
      .replace(INTERNAL_SETTINGS, MOTS_MASQUAGE.reglage)
      .replace(IP_ADDRESSES, maskIp),
  );
}

function maskUrl(url: string): string {
  const end = punctuation(url);
  const address = url.slice(0, url.length - end.length);
  const host = (/^\w+:\/\/(?:[^/?#]*@)?(\[[^\]]*\]|[^/:?#]*)/.exec(address)?.[1] ?? '').toLowerCase();
  const isOnDomain = (domains: string[]) => domains.some((d) => host === d || host.endsWith(`.${d}`));
  const reach = ipReach(host);

  if (/^file:/i.test(address)) return MOTS_MASQUAGE.emplacement + end;
  if (isOnDomain(SERVICE_DOMAINS)) return MOTS_MASQUAGE.service + end;
  if (isOnDomain(KEPT_DOMAINS) || reach === 'reseau' || host.endsWith('.local')) return url;
  const thisMachine = reach === 'poste' || host === 'localhost' || host === '[::1]';
  return (thisMachine ? MOTS_MASQUAGE.poste : MOTS_MASQUAGE.service) + end;
}

/** The sentence's own punctuation at the end of an address. */
const punctuation = (address: string) => address.slice(withoutEnd(address, '.,;:!').length);

function maskIp(found: string, address: string): string {
  const reach = ipReach(address);
  if (reach === 'poste') return MOTS_MASQUAGE.poste;
  return reach === 'internet' ? MOTS_MASQUAGE.service : found;
}

/** Where an IPv4 address leads: this machine, the network around it, or beyond; nothing when it is none. */
function ipReach(address: string): 'poste' | 'reseau' | 'internet' | undefined {
  const numbers = address.split('.');
  if (numbers.length !== 4 || !numbers.every((count) => /^\d{1,3}$/.test(count) && Number(count) <= 255)) {
    return undefined;
  }
  if (numbers[0] === '127') return 'poste';
  return /^(?:10|192\.168|169\.254|172\.(?:1[6-9]|2\d|3[01]))\./.test(address) ? 'reseau' : 'internet';
}

/** Words each technical failure plainly: as a whole sentence when the text says nothing else, else within its words. */
function wordFailures(text: string): string {
  let rest = text;
  for (let pass = 0; pass < 6; pass++) {
    const kind = CLASSES_TECHNIQUES.find(({ tokens }) => tokens.test(rest));
    if (!kind) break;
    const [before, after] = aroundFailure(rest, kind.tokens.exec(rest)!);
    if (saysNothing(before) && !/[\p{L}\d]/u.test(after)) return kind.phrase;
    rest = before + kind.court + after;
  }
  return rest;
}

/** What stands before and after the clause of a technical token. */
function aroundFailure(text: string, token: RegExpExecArray): [string, string] {
  let start = token.index;
  while (start > 0 && !'(«“"\r\n'.includes(text[start - 1]!) && !text.startsWith(': ', start - 2)) start--;
  while (text[start] === ' ') start++;
  const tokenEnd = token.index + token[0].length;
  const [rest = ''] = text.slice(tokenEnd).split(/[)»”"\r\n]/, 1);
  return [text.slice(0, start), text.slice(tokenEnd + withoutEnd(rest, ' .').length)];
}

/** The opening words that a program puts before any failure, closed by ":". */
const OPENING_WORDS =
  /^(?:Uncaught |Unhandled )?(?:\w*Error|Error invoking remote method(?: '[^']*')?[^:]*|WebSocket(?: error)?|[Cc]annot reach server|(?:[Ss]end|[Rr]equest|[Cc]onnection|[Rr]elay) failed|[Cc]onnection (?:lost|error)|[Rr]elay error|[Cc]onnect|[Rr]ead|[Ww]rite|[Ff]ailed(?: \w+)*)[\s:'"-]*(?:\w*Error[\s:]+)*$/;

/** Whether the words before a technical failure add nothing to it. A longer first line has something of its own. */
function saysNothing(before: string): boolean {
  const [line = ''] = withoutEnd(before, ' \t\r\n\u00a0\u202f:("«“-')
    .trimStart()
    .split(/[\r\n]/, 1);
  return line.length <= 200 && (!line || OPENING_WORDS.test(`${line}:`));
}

function withoutEnd(text: string, characters: string): string {
  let end = text.length;
  while (end > 0 && characters.includes(text[end - 1]!)) end--;
  return text.slice(0, end);
}

function oneOf(...patterns: RegExp[]): RegExp {
  return new RegExp(patterns.map(({ source }) => source).join('|'));
}
