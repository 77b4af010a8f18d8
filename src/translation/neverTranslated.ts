/** A value, line or segment that stays as it is: without letters, an amount, a code. */
export function estJamaisTraduit(text: string): boolean {
  return !contientLettre(text) || isAmount(text) || isCode(text);
}

export function contientLettre(text: string): boolean {
  return /\p{L}/u.test(text);
}

/** "12 500 Ar", "-4,5 %", "3 kg". */
export function isAmount(text: string): boolean {
  return /^(?=\D*\d)[\s\d.,:%+\-−–/()]+(?:Ar|Ariary|g|kg|L|l|cl|CL|ml|mL)?$/.test(text);
}

function isCode(text: string): boolean {
  return (
    /^(?=\D*\d)[\p{L}\d_\-./#:]+$/u.test(text) || // "BRD-2026/014", "v2.1", "12h30"
    /^[A-Z0-9_\-./#]{2,}$/.test(text) || // "EMB"
    /^[a-z][A-Za-z0-9]*[_:.-][A-Za-z0-9_:.-]*$/.test(text) // "tresorerie.caisse_voir"
  );
}
