/* Why a request never reached a page as an answer. Pages receive `ErreurApi`; `ErreurLiaison` stays in `link/`. */

interface ApiErrorOptions {
  dejaEnregistre?: unknown;
  peutEtreEnregistre?: unknown;
  brut?: unknown;
  code?: unknown;
  motif?: unknown;
  plafonds?: unknown;
  usages?: unknown;
}

/** The failure of one request to the server computer, with the sentence to show. */
export class ErreurApi extends Error {
  /** 0 when no answer came. */
  readonly status: number;
  /** An earlier send of this write was recorded. */
  readonly dejaEnregistre: boolean;
  /** This write may have been recorded: check before sending it again. */
  readonly peutEtreEnregistre: boolean;
  /** What the server or the transport said, before it was worded for the user. */
  readonly brut: string;
  readonly code?: string;
  readonly motif?: string;
  /** A customer's ceilings, when they are the reason of a refusal. */
  readonly plafonds?: Record<string, unknown>;
  /** Where a record is still used, when that forbids its deletion. */
  readonly usages?: Record<string, unknown>;

  constructor(status: number, message: string, options: ApiErrorOptions = {}) {
    super(message);
    this.name = 'ErreurApi';
    this.status = status;
    this.dejaEnregistre = options.dejaEnregistre === true;
    this.peutEtreEnregistre = options.peutEtreEnregistre === true;
    this.brut = typeof options.brut === 'string' ? options.brut : message;
    if (typeof options.code === 'string') this.code = options.code;
    if (typeof options.motif === 'string') this.motif = options.motif;
    if (isObject(options.plafonds)) this.plafonds = options.plafonds;
    if (isObject(options.usages)) this.usages = options.usages;
  }
}

export type Route = 'internet' | 'wifi';

/** The failure of a transport: `envoye` says whether the request may have reached the server computer. */
export class ErreurLiaison extends Error {
  readonly envoye: boolean;
  readonly chemin: Route | null;
  readonly code: string;

  constructor(message: string, facts: { envoye: boolean; chemin: Route | null; code: string }) {
    super(message);
    this.name = 'ErreurLiaison';
    this.envoye = facts.envoye;
    this.chemin = facts.chemin;
    this.code = facts.code;
  }
}

/** The server computer answered that there is no such record: it was deleted, or never arrived. */
export const isMissing = (error: unknown): boolean => (error as Partial<ErreurApi> | null | undefined)?.status === 404;

/** A failure that another try may not meet again. One without a status met no answer. */
export function estErreurReseauOuServeur(error: unknown): boolean {
  const status = (error as { status?: unknown } | null | undefined)?.status;
  return typeof status !== 'number' || status === 0 || status >= 500;
}

/** A new record was refused because the collection has one with its id: an earlier send of it has arrived. */
export function isDuplicateId(error: unknown, collection: string): boolean {
  const { brut, message } = (error ?? {}) as { brut?: unknown; message?: unknown };
  return new RegExp(`UNIQUE constraint failed:\\s*${collection}\\.id\\b`, 'i').test(
    `${brut ?? ''} ${message || error}`,
  );
}

/** The sentence that a failure brings, without blanks around it; empty when it brings none. */
export function messageOf(error: unknown): string {
  const message = (error as Partial<Error> | null | undefined)?.message;
  return typeof message === 'string' ? message.trim() : '';
}

/** Why something could not be read. */
export const messageErreurChargement = (error: unknown): string =>
  String((error as { message?: unknown } | null | undefined)?.message ?? error ?? '').trim() || 'Erreur de chargement';

function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null;
}
