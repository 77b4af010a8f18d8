const ENTITES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/** A value as text that is safe inside the HTML of a printed page. */
export const escapeHtml = (valeur: unknown): string =>
  String(valeur ?? '').replace(/[&<>"']/g, (caractere) => ENTITES[caractere]!);
