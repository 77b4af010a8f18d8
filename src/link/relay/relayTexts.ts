/** What the relay said when it refused or closed a connection. */
export interface RelayRefusal {
  code?: string;
  error?: string;
  /** Of the socket's close. */
  reason?: string;
}

/** A refusal is recognised by its key anywhere in what the relay said. */
export const MESSAGES_RELAI = {
  rate_limited: 'Trop de connexions au relai Internet depuis ce réseau. Réessayez dans une minute.',
  protocol: 'Version incompatible avec le relai Internet de ZUVI V2 : mettez l’application à jour.',
  host_offline: 'Poste serveur éteint ou sans Internet : nouvel essai automatique',
  room_full:
    'Trop d’appareils sont déjà reliés à ce poste serveur : fermez ZUVI Mobile sur un appareil inutilisé, puis réessayez.',
  relay_full: 'Le relai Internet est saturé pour le moment : nouvel essai automatique.',
  bad_room: 'Code serveur invalide : il s’écrit ERP-XXXXX-XXXXX (2 groupes de 5 caractères).',
  hello_timeout: 'Le relai Internet n’a pas reçu la demande de connexion à temps : nouvel essai automatique.',
  replaced: 'La connexion a été remplacée par une autre : nouvel essai automatique.',
  shutting_down: 'Le relai Internet redémarre : nouvel essai automatique dans quelques secondes.',
};

const MSG_UNKNOWN_ROOM = 'Code serveur introuvable, ou poste serveur éteint : vérifiez le code, puis le poste serveur.';

/** The sentence for a refusal, or nothing when the relay gave no known reason. */
export function messageErreurRelai(refusal: RelayRefusal, wasConnected: boolean): string | undefined {
  const text = refusalText(refusal);
  if (text.includes('rate_limited')) return MESSAGES_RELAI.rate_limited;
  if (text.includes('protocol') || text.includes('unsupported')) return MESSAGES_RELAI.protocol;
  // A phone that has been in its room holds the right code: the server computer is off.
  if (isUnknownRoom(refusal)) return wasConnected ? MESSAGES_RELAI.host_offline : MSG_UNKNOWN_ROOM;
  return Object.entries(MESSAGES_RELAI).find(([key]) => text.includes(key))?.[1];
}

export function isUnknownRoom(refusal: RelayRefusal): boolean {
  const text = refusalText(refusal);
  return !text.includes('host_offline') && /room_not_found|room not found/.test(text);
}

function refusalText({ code = '', error = '', reason = '' }: RelayRefusal): string {
  return `${code} ${error} ${reason}`.toLowerCase();
}
