import type { ComponentType } from 'react';
import { RecordEditor } from '../kit/locks/RecordEditor';
import { Name } from '../kit/Num';
import { type CatalogueItem, KINDS, type Kind, nameOf } from './catalogueKinds';
import { ProductFormSheet } from './form/ProductFormSheet';
import { BottleFormSheet, CrateFormSheet, type RecordFormProps } from './form/ReturnableFormSheet';

const FORMS: Record<Kind, { Form: ComponentType<RecordFormProps<CatalogueItem>>; title: string }> = {
  products: { Form: ProductFormSheet, title: 'Produit' },
  crates: { Form: CrateFormSheet, title: 'Casier' },
  bottles: { Form: BottleFormSheet, title: 'Bouteille' },
};

interface EditedItemProps extends Omit<RecordFormProps<CatalogueItem>, 'record' | 'reading'> {
  kind: Kind;
  /** None for a new one. */
  item: CatalogueItem | undefined;
}

/** The form of one record of the catalogue: as it is stored now, and while no other station changes it. */
export function EditedItem({ kind, item, ...sheet }: EditedItemProps) {
  const { Form, title } = FORMS[kind];
  return (
    <RecordEditor
      collection={kind}
      docType={KINDS[kind].itemType}
      copy={item}
      title={
        item && (
          <>
            {title} <Name>{nameOf(item)}</Name>
          </>
        )
      }
      onClose={sheet.onClose}
    >
      {(record, reading) => <Form record={record} reading={reading} {...sheet} />}
    </RecordEditor>
  );
}
