import { formatAriaryCentimes as money } from '../../kit/formats';

/** Why a small gap between what is due and what is collected is not settled as rounding. */
export type Obstacle =
  | 'unreadable'
  /** The server computer is too old. */
  | 'oldServer'
  | 'unknownServer'
  /** One part of the slip is overpaid. */
  | 'overpaid';

type Reasons<Amounts extends number[]> = Readonly<Record<Obstacle, (...amounts: Amounts) => string>>;

export const GAP_REASONS: Reasons<[gap: number]> = {
  unreadable: (gap) =>
    `Le réglage « Arrondi des règlements » n’a pas pu être lu : l’écart de ${money(gap)} n’est pas soldé tout seul, il restera dû sur le bordereau. Fermez puis rouvrez la feuille avec une connexion stable pour le solder.`,
  oldServer: (gap) =>
    `Écart de ${money(gap)} : le poste serveur est d’une version d’avant la 2.0.34, qui ne solde pas un écart à l’encaissement. Mettez d’abord le poste serveur à jour ; en attendant, l’écart restera dû sur le bordereau.`,
  unknownServer: (gap) =>
    `Écart de ${money(gap)} : la version du poste serveur n’a pas pu être lue, l’écart n’est pas soldé tout seul et restera dû sur le bordereau.`,
  overpaid: () =>
    'Ce bordereau porte un trop-perçu sur une part (NU ou Emballage) : un petit écart n’est pas soldé tout seul, il restera dû.',
};

/** The gap of one paid part, while the other part stays due. */
export const PART_GAP_REASONS: Reasons<[gap: number]> = {
  ...GAP_REASONS,
  oldServer: (gap) =>
    `Écart de ${money(gap)} sur une part payée : le poste serveur est d’une version d’avant la 2.0.36, qui ne solde pas une part seule. Mettez d’abord le poste serveur à jour ; en attendant, l’écart restera dû sur le bordereau.`,
  unknownServer: (gap) =>
    `Écart de ${money(gap)} sur une part payée : la version du poste serveur n’a pas pu être lue, l’écart n’est pas soldé tout seul et restera dû sur le bordereau.`,
};

/** More was typed than is due: only the due is recorded. */
export const EXCESS_REASONS: Reasons<[excess: number, recorded: number]> = {
  unreadable: (excess, recorded) =>
    `Le montant dépasse le dû de ${money(excess)} : le réglage « Arrondi des règlements » n’a pas pu être lu, l’écart n’est pas soldé tout seul. Le montant est ramené au dû : ${money(recorded)} seront enregistrés. Fermez puis rouvrez la feuille avec une connexion stable pour le solder.`,
  oldServer: (excess, recorded) =>
    `Le montant dépasse le dû de ${money(excess)} : le poste serveur est d’une version d’avant la 2.0.34, qui ne solde pas un écart à l’encaissement. Le montant est ramené au dû : ${money(recorded)} seront enregistrés. Mettez d’abord le poste serveur à jour.`,
  unknownServer: (excess, recorded) =>
    `Le montant dépasse le dû de ${money(excess)} : la version du poste serveur n’a pas pu être lue, l’écart n’est pas soldé tout seul. Le montant est ramené au dû : ${money(recorded)} seront enregistrés.`,
  overpaid: (excess, recorded) =>
    `Le montant dépasse le dû de ${money(excess)} : ce bordereau porte un trop-perçu sur une part (NU ou Emballage), un écart n’y est pas soldé tout seul. Le montant est ramené au dû : ${money(recorded)} seront enregistrés.`,
};
