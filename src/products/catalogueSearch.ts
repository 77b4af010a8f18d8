import { normaliserRecherche } from '../kit/lists/search';
import { isTrue } from '../kit/reads/recordValues';
import { remembered } from '../kit/remembered';
import type { CatalogueItem } from './catalogueKinds';
import type { FamilyNames } from './families';

/** Each record is prepared once, not at each letter. No text reaches over a line break. */
const searchText = remembered(({ id, name, searchCode, designation, abbreviation }: CatalogueItem) =>
  normaliserRecherche([id, name, searchCode, designation, abbreviation].join('\n')),
);

/** The active records or the archived ones, as far as the search finds them: products by their family, too. */
export function shownItems(
  items: readonly CatalogueItem[],
  { showsArchived, search }: { showsArchived: boolean; search: string },
  families: FamilyNames,
): CatalogueItem[] {
  const ofView = items.filter(({ isArchived }) => isTrue(isArchived) === showsArchived);
  if (!search) return ofView;
  const query = normaliserRecherche(search);
  return ofView.filter(
    (item) => searchText(item).includes(query) || (item.category && families.matches(item.category, search)),
  );
}
