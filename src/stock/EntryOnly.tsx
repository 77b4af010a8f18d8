/** Under the header of the breakage pages. */
export const EntryOnly = () => (
  <p className="entry-only entry-only--bar">
    <b>Saisie seulement.</b> Le bureau valide la casse. Aucun montant n’est montré ici.
  </p>
);
