/** What is lost when the form of an order is closed, as its user is asked. */

interface Abandoned {
  isNew: boolean;
  lines: number;
  /** A price was recorded at the supplier meanwhile: that stays. */
  hasChangedPrice: boolean;
  /** Something was sent, and nobody knows what became of it. */
  isInDoubt: boolean;
}

export function abandonQuestionText({ isNew, lines, hasChangedPrice, isInDoubt }: Abandoned): string {
  if (isInDoubt) {
    return isNew
      ? 'Un envoi est parti : ce bon est peut-être déjà enregistré. Vérifiez la liste des bons de commande avant de le ressaisir.'
      : 'Un envoi est parti : vos changements sont peut-être déjà enregistrés. Vérifiez le bon dans la liste des bons de commande avant de le modifier à nouveau.';
  }
  if (!isNew) return MSG_CHANGES_LOST;
  if (hasChangedPrice) {
    return lines > 1
      ? `Les ${lines} lignes saisies seront perdues : le bon n’est pas enregistré.`
      : 'La ligne saisie sera perdue : le bon n’est pas enregistré.';
  }
  return lines > 1
    ? `Les ${lines} lignes saisies seront perdues : rien n’est enregistré.`
    : 'La ligne saisie sera perdue : rien n’est enregistré.';
}

/** The stored order stays as it is. */
export const MSG_CHANGES_LOST = 'Vos changements seront perdus : le bon enregistré ne change pas.';
