/** Day keys: "YYYY-MM-DD". Records say for each field whether it holds the phone's day or the day in UTC. */

export function jourLocal(instant: Date): string {
  const mois = String(instant.getMonth() + 1).padStart(2, '0');
  const jour = String(instant.getDate()).padStart(2, '0');
  return `${instant.getFullYear()}-${mois}-${jour}`;
}

export const jourUtc = (instant: Date): string => instant.toISOString().slice(0, 10);

/** The day key `jours` days later, or earlier when negative. */
export function decalerJour(jour: string, jours: number): string {
  // A day counted in UTC always has 24 hours.
  const instant = new Date(`${jour}T00:00:00Z`);
  instant.setUTCDate(instant.getUTCDate() + jours);
  return jourUtc(instant);
}
