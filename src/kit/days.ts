/** Day keys: "YYYY-MM-DD". Records say for each field whether it holds the phone's day or the day in UTC. */

/** The phone's own day. */
export function localDay(instant: Date): string {
  const month = String(instant.getMonth() + 1).padStart(2, '0');
  const day = String(instant.getDate()).padStart(2, '0');
  return `${instant.getFullYear()}-${month}-${day}`;
}

export const utcDay = (instant: Date): string => instant.toISOString().slice(0, 10);

/** The day key `days` days later, or earlier when negative. */
export function shiftDay(day: string, days: number): string {
  // A day counted in UTC always has 24 hours.
  const instant = new Date(`${day}T00:00:00Z`);
  instant.setUTCDate(instant.getUTCDate() + days);
  return utcDay(instant);
}
