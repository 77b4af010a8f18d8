import { MSG_VERIFICATION_IMPOSSIBLE, NothingSent } from './record';
import { erreurPeutEtreEnregistree, isTurnedAway } from './sendRequest';

/**
 * Words the failures of one form, or of the actions on one record. That a press has recorded nothing would be believed of
 * an earlier one too, of which nobody knows what became.
 */
export function watchLostAnswers() {
  let isInDoubt = false;
  return {
    /** An answer was lost, is still on its way, or tells of one part only. */
    doubt() {
      isInDoubt = true;
    },
    settled() {
      isInDoubt = false;
    },
    /** What says that nothing was recorded, where that can be said. `reason`: what stays of it elsewhere. */
    denial: <Text>(text: Text, reason = MSG_VERIFICATION_IMPOSSIBLE): Text | string => (isInDoubt ? reason : text),
    /** The failure that the user may be told. */
    worded(error: unknown): unknown {
      const recordedNothing = error instanceof NothingSent || isTurnedAway(error ?? {});
      if (isInDoubt && recordedNothing) return new NothingSent(MSG_VERIFICATION_IMPOSSIBLE);
      if (erreurPeutEtreEnregistree(error)) isInDoubt = true;
      return error;
    },
  };
}
