/* What the phone says when it cannot keep receipts safely. */

export const MSG_ENCAISSEMENTS_ILLISIBLES =
  'Les encaissements gardés sur ce téléphone sont illisibles (écriture interrompue ?). Rien n’est effacé : une copie est conservée. Aucun nouvel encaissement n’est accepté tant que ce n’est pas réparé — prévenez le responsable avant de continuer.';

const MSG_NOT_WRITTEN =
  'Le téléphone n’a pas pu écrire ce rapprochement de façon sûre dans sa mémoire : ce qui restait à envoyer n’est pas parti, pour ne jamais payer deux fois. Réessayez avec « Reprendre la synchronisation » ; si cela se répète, redémarrez l’application.';

const MSG_REFUSED =
  'La mémoire interne de ce téléphone refuse d’écrire : ce qui restait à envoyer n’est pas parti, pour ne jamais payer deux fois. Cet encaissement reste inscrit sur ce téléphone : ne l’enregistrez pas une deuxième fois, ni en ligne ni sur un autre bordereau, et prévenez le responsable. En attendant, encaissez les nouveaux paiements en ligne, directement sur le bordereau de chaque client.';

/** A step of a reconciliation was not sent, because the phone could not keep first that it would be. */
export class StockageNonSur extends Error {
  /** `refus`: the phone's database failed. Otherwise it was too slow. */
  constructor(readonly refus = false) {
    super(refus ? MSG_REFUSED : MSG_NOT_WRITTEN);
    this.name = 'StockageNonSur';
  }
}

export const estStockageNonSur = (error: unknown): error is StockageNonSur =>
  (error as Error | null | undefined)?.name === 'StockageNonSur';

export const messageStockageNonSur = ({ refus }: Pick<StockageNonSur, 'refus'>): string =>
  refus === true ? MSG_REFUSED : MSG_NOT_WRITTEN;
