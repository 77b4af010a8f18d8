import { createDurableCopy } from '../link/durableCopy';

/** The list of receipts in local storage, and its copy in the database. */
export const RECEIPTS_KEY = 'zuvi.mobile.offlinePayments';

export const {
  lastSequenceNumber,
  storedSequenceNumber,
  storeSequenceNumber,
  continueFrom,
  confirmCopy,
  copyList,
  planifierCopieDurable,
  readCopyFirst,
  attendreCopieDurable,
  waitForTakeOver,
  copieDurableRefusee,
} = createDurableCopy(RECEIPTS_KEY);

export const messageEncaissementNonSur = () =>
  copieDurableRefusee()
    ? 'La mémoire interne de ce téléphone refuse d’écrire : cet encaissement n’est pas enregistré, pour ne jamais compter deux fois le même argent. Encaissez-le en ligne, directement sur le bordereau du client, et prévenez le responsable : tant que cette mémoire refuse, ce téléphone ne peut pas encaisser hors ligne.'
    : 'Le téléphone n’a pas pu écrire cet encaissement de façon sûre dans sa mémoire : il n’est pas enregistré. Réessayez ; si cela se répète, redémarrez l’application.';
