import { onTap } from '../gestures';
import { Icon } from '../icons';
import './entry.css';

/** Leads from a document to the search for its articles. */
export const AddArticleButton = ({ onClick }: { onClick: () => void }) => (
  <button type="button" className="entry-add tap" onClick={onTap(onClick)}>
    <Icon name="add" />
    <span>Ajouter un article</span>
  </button>
);
