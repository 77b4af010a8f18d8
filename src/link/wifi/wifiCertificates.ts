/*
 * Certificates met at the server computer's addresses that are not the one the phone was set up with. A new certificate
 * of the server computer looks the same as another device at its old address: each is a suspect until somebody knows.
 */

const MAX_CERTIFICATES = 8;

let suspects: string[] = [];
/** Known to belong to other devices than the server computer with the certificate `pour`. */
let foreign = { pour: '', empreintes: [] as string[] };

export function noterEmpreinteSuspecte(fingerprint: string | undefined): void {
  if (fingerprint) suspects = latest([...suspects, fingerprint]);
}

export function forgetSuspects(): void {
  suspects = [];
}

export const estEmpreinteEtrangere = (reference: string, fingerprint: string | undefined): boolean =>
  foreign.pour === reference && foreign.empreintes.includes(fingerprint ?? '');

export function retenirEmpreintesEtrangeres(reference: string, fingerprints: string[]): void {
  const known = foreign.pour === reference ? foreign.empreintes : [];
  const added = fingerprints.filter((fingerprint) => fingerprint && fingerprint !== reference);
  foreign = { pour: reference, empreintes: latest([...known, ...added]) };
}

/** The server computer still has the certificate `reference`: the suspects belong to others. False when there are none. */
export function clearSuspicion(reference: string): boolean {
  const others = suspects.filter((fingerprint) => fingerprint !== reference);
  forgetSuspects();
  if (others.length > 0) retenirEmpreintesEtrangeres(reference, others);
  return others.length > 0;
}

export function forgetCertificates(): void {
  forgetSuspects();
  foreign = { pour: '', empreintes: [] };
}

const latest = (fingerprints: string[]) => [...new Set(fingerprints)].slice(-MAX_CERTIFICATES);
