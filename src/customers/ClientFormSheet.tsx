import { useRef, useState } from 'react';
import { type Client, entrepotsVisibles, FEE_MODE_OPTIONS } from '../client-records/clientRecord';
import type { NewEntry } from '../journal/storeOnce';
import { type RecordForm, useRecordForm } from '../journal/useRecordForm';
import { SmallButton } from '../kit/Button';
import { ChoiceField } from '../kit/fields/ChoiceField';
import { Field } from '../kit/fields/Field';
import { FormSection } from '../kit/fields/FormSection';
import { NumberField } from '../kit/fields/NumberField';
import { PickedField } from '../kit/fields/PickedField';
import { ToggleField } from '../kit/fields/ToggleField';
import { RecordEditor } from '../kit/locks/RecordEditor';
import { Note } from '../kit/Note';
import { Name } from '../kit/Num';
import { useRead } from '../kit/reads/useRead';
import { editTitle, FormSheet } from '../kit/sheets/FormSheet';
import type { Warehouse } from '../kit/warehouses';
import { currentUser } from '../link/session';
import { can } from '../shell/rights';
import {
  allowedCategories,
  type ClientForm,
  checkClientForm,
  clientForm,
  offeredWarehouses,
  offeredZones,
  withWarehouses,
} from './clientForm';
import { readClientChoices } from './clientReads';
import { checkNameIsFree, saveClient } from './saveClient';

interface ClientFormSheetProps {
  /** None for a new one. */
  client?: Client;
  /** Called with the customer as he was saved, before the sheet closes. */
  onSaved: (client: Client) => void;
  onClose: () => void;
  /** The sheet was closed, and nobody knows what became of its last save. */
  onDoubt: () => void;
}

/** Creates a customer, or corrects one while no other station does. */
export function ClientFormSheet({ client: copy, ...sheet }: ClientFormSheetProps) {
  return (
    <RecordEditor
      collection="clients"
      docType="client"
      copy={copy}
      title={
        <>
          Client <Name>{copy?.name}</Name>
        </>
      }
      onClose={sheet.onClose}
    >
      {(client, reading) => <Entries {...sheet} client={client} reading={reading} />}
    </RecordEditor>
  );
}

interface EntriesProps extends Omit<ClientFormSheetProps, 'client'> {
  client: Client | undefined;
  reading: boolean;
}

function Entries({ client, reading, ...sheet }: EntriesProps) {
  const { data: choices } = useRead({ of: 'choices', read: readClientChoices });
  const visible = entrepotsVisibles(offeredWarehouses(choices?.warehouses ?? []), currentUser());
  const choosesCategory = can('clients:set_pricing_category');
  const tick = (before: ClientForm, ids: readonly string[]) =>
    withWarehouses(before, ids, { isNew: !client, visible, choosesCategory });

  const opening = clientForm(client);
  const [entry] = useState<NewEntry>({});
  const stored = useRef<Client>(undefined);
  const form = useRecordForm({
    ...sheet,
    opening: tick(opening, opening.warehouseIds),
    check: (entries) => checkClientForm(entries, visible),
    async checkStored({ name }) {
      stored.current = await checkNameIsFree(name, client?.id ?? entry.id);
    },
    save(entries) {
      // Another phone takes no lock to switch him off.
      const { status = client?.status } = stored.current ?? {};
      return saveClient(entries, client && { ...client, status }, entry);
    },
    failure: "Erreur lors de l'enregistrement",
  });
  const { entries, change } = form;

  return (
    <FormSheet
      title={client ? editTitle(client.name) : 'Nouveau client'}
      initialHeightPct={92}
      form={form}
      action={client ? 'Enregistrer' : 'Créer'}
      reading={reading || !choices}
    >
      {choices && (
        <>
          <Identity form={form} isNew={!client} />
          <AddressAndZone form={form} zones={offeredZones(choices.zones)} />
          <Terms form={form} />
          {visible.length > 0 && (
            <AssignedWarehouses
              warehouses={visible}
              ticked={entries.warehouseIds}
              onChange={(ids) => change(tick(entries, ids))}
            />
          )}
          {choices.categories.length > 0 && (
            <Category
              chosen={choices.categories.find(({ id }) => id === entries.pricingCategoryId)?.name}
              id={entries.pricingCategoryId}
              allowed={allowedCategories(choices.categories, visible, entries.warehouseIds)}
              onChoose={choosesCategory ? (pricingCategoryId) => change({ pricingCategoryId }) : undefined}
            />
          )}
        </>
      )}
    </FormSheet>
  );
}

// ---------- Sections ----------

interface SectionProps {
  form: RecordForm<ClientForm>;
}

const Identity = ({ form: { field }, isNew }: SectionProps & { isNew: boolean }) => (
  <FormSection title="Identité">
    <Field label="Nom" required placeholder="Nom du client" autoFocus={isNew} {...field('name')} />
    <Field label="Email" kind="email" placeholder="nom@exemple.mg" {...field('email')} />
    <Field label="Téléphone" kind="phone" placeholder="+261 ..." {...field('phone')} />
  </FormSection>
);

const FEE_MODES = FEE_MODE_OPTIONS.map(({ value, label, sign }) => ({
  value,
  label: (
    <>
      <span aria-hidden="true">{sign}</span>
      <br />
      {label}
    </>
  ),
}));

const AddressAndZone = ({
  form: { entries, field },
  zones,
}: SectionProps & { zones: ReturnType<typeof offeredZones> }) => (
  <FormSection title="Adresse & Zone">
    <Field label="Adresse" lines={2} placeholder="Adresse" {...field('address')} />
    {zones.length > 0 && (
      <PickedField
        label="Zone de livraison"
        placeholder="Aucune zone"
        mayBeEmpty
        options={zones.map(optionOf)}
        {...field('deliveryZoneId')}
      />
    )}
    {entries.deliveryZoneId && (
      <ChoiceField label="Mode de frais" columns={4} options={FEE_MODES} {...field('deliveryFeeMode')} />
    )}
  </FormSection>
);

const Terms = ({ form: { field } }: SectionProps) => (
  <>
    <FormSection title="Échéances">
      <div className="field-pair">
        <NumberField label="NU (jours)" decimals={0} placeholder="0" {...field('paymentDueDays')} />
        <NumberField label="Emballage (j)" decimals={0} placeholder="0" {...field('packagingDueDays')} />
      </div>
    </FormSection>
    <FormSection title="Plafonds crédit" help="Laisser vide = aucune limite">
      <NumberField label="Plafond Marchandise (NU)" unit="Ar" placeholder="∞" {...field('merchandiseCeiling')} />
      <NumberField label="Plafond Emballage" unit="Ar" placeholder="∞" {...field('packagingCeiling')} />
      <NumberField
        label="Limite bordereaux en cours"
        decimals={0}
        placeholder="∞"
        {...field('outstandingDeliveryLimit')}
      />
    </FormSection>
  </>
);

interface AssignedWarehousesProps {
  warehouses: readonly Warehouse[];
  /** Some of them may be hidden from the user: they stay ticked. */
  ticked: readonly string[];
  onChange: (ticked: readonly string[]) => void;
}

const AssignedWarehouses = ({ warehouses, ticked, onChange }: AssignedWarehousesProps) => (
  <FormSection title="Entrepôts assignés *" help="Le client n'apparaît que dans les entrepôts cochés.">
    <div className="chips">
      <SmallButton onClick={() => onChange(warehouses.map(({ id }) => id))}>Tout sélectionner</SmallButton>
      <SmallButton onClick={() => onChange([])}>Aucun</SmallButton>
    </div>
    <div>
      {warehouses.map(({ id, name }) => (
        <ToggleField
          key={id}
          label={<Name>{name}</Name>}
          value={ticked.includes(id)}
          onChange={(isTicked) => onChange(isTicked ? [...ticked, id] : ticked.filter((other) => other !== id))}
        />
      ))}
    </div>
  </FormSection>
);

interface CategoryProps {
  id: string;
  /** The name of the chosen one. */
  chosen: string | undefined;
  allowed: ReturnType<typeof allowedCategories>;
  /** None for a user who may not choose. */
  onChoose?: (id: string) => void;
}

const Category = ({ id, chosen, allowed, onChoose }: CategoryProps) => (
  <>
    {!onChoose && id && <Note text="🔒 Catégorie définie automatiquement par l'entrepôt." />}
    <PickedField
      label="Catégorie tarifaire"
      placeholder="Aucune (prix par défaut)"
      mayBeEmpty
      displayValue={chosen}
      disabled={!onChoose}
      options={allowed.map(optionOf)}
      value={id}
      onChange={(categoryId) => onChoose?.(categoryId)}
    />
  </>
);

const optionOf = ({ id, name = id, description }: { id: string; name?: string; description?: string | null }) => ({
  value: id,
  label: name,
  sublabel: description ?? undefined,
});
