import { IconButton } from '../../kit/Button';
import { Note } from '../../kit/Note';

/** A new price is recorded. */
export const PriceSavedNotice = ({ text, onClose }: { text: string; onClose: () => void }) => (
  <Note
    tone="success"
    className="price-saved"
    text={text}
    button={<IconButton icon="close" label="Fermer ce message" onClick={onClose} />}
  />
);
