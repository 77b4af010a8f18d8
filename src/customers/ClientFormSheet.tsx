import { useState } from 'react';
import { messageErreurEcriture } from '../journal/delivery';
import type { NewEntry } from '../journal/storeOnce';
import { useGuardedSend } from '../journal/useGuardedSend';
import { SmallButton } from '../kit/Button';
import { ChoiceField } from '../kit/ChoiceField';
import { DocumentLockBlocker } from '../kit/DocumentLockBlocker';
import { Field } from '../kit/Field';
import { FormSection } from '../kit/FormSection';
import { editTitle, FormSheet } from '../kit/FormSheet';
import { Note } from '../kit/Note';
import { Name } from '../kit/Num';
import { NumberField } from '../kit/NumberField';
import { PickerField, PickerSheet } from '../kit/PickerSheet';
import { ToggleField } from '../kit/ToggleField';
import { useEditedRecord } from '../kit/useEditedRecord';
import { useLatest } from '../kit/useLatest';
import { useRead } from '../kit/useRead';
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
import { type Client, entrepotsVisibles, FEE_MODE_OPTIONS } from './clientRecord';
import { checkNameIsFree, saveClient } from './saveClient';
import './ClientFormSheet.css';

interface ClientFormSheetProps {
  open: boolean;
  /** None for a new one. */
  client: Client | null;
  /** Called with the customer as he was saved, before the sheet closes. */
  onSaved: (client: Client) => void;
  onClose: () => void;
}

/** Creates a customer, or corrects one while no other station does. */
export function ClientFormSheet({ open, client, ...sheet }: ClientFormSheetProps) {
  return open && <LockedForm key={client?.id} copy={client?.id ? client : undefined} {...sheet} />;
}

type OpenFormProps = Pick<ClientFormSheetProps, 'onSaved' | 'onClose'>;

function LockedForm({ copy, ...sheet }: OpenFormProps & { copy: Client | undefined }) {
  const { record = copy, reading, relire } = useEditedRecord('clients', copy);
  return (
    <DocumentLockBlocker
      docType="client"
      docId={copy?.id}
      title={
        <>
          Client <Name>{copy?.name}</Name>
        </>
      }
      onBlocked={sheet.onClose}
      relire={relire}
    >
      <Entries {...sheet} client={record} reading={reading} />
    </DocumentLockBlocker>
  );
}

function Entries({ client, reading, onSaved, onClose }: OpenFormProps & { client?: Client; reading: boolean }) {
  const guard = useGuardedSend(true, onClose);
  const { data: choices } = useRead({ of: 'choices', read: readClientChoices });
  const visible = entrepotsVisibles(offeredWarehouses(choices?.warehouses ?? []), currentUser());
  const choosesCategory = can('clients:set_pricing_category');
  const tick = (before: ClientForm, ids: readonly string[]) =>
    withWarehouses(before, ids, { isNew: !client, visible, choosesCategory });

  const [typed, setTyped] = useState<ClientForm>();
  const opening = clientForm(client);
  const form = typed ?? tick(opening, opening.warehouseIds);
  const change = (field: Partial<ClientForm>) => setTyped({ ...form, ...field });
  const latestTyped = useLatest(typed);
  const [entry] = useState<NewEntry>({});

  const save = () => {
    const refusal = checkClientForm(form, visible);
    if (refusal) return guard.showAlert(refusal);
    guard.send(
      async (press) => {
        await checkNameIsFree(form.name, client?.id ?? entry.id);
        if (!press.isLatest() || !press.isOpen()) return;
        onSaved(await saveClient(form, client, entry));
        // What was typed since is still to be saved.
        if (press.isLatest() && latestTyped.current === typed) press.close();
      },
      { waits: true, failureText: (error) => messageErreurEcriture(error, "Erreur lors de l'enregistrement") },
    );
  };

  return (
    <FormSheet
      title={client ? editTitle(client.name) : 'Nouveau client'}
      initialHeightPct={92}
      guard={guard}
      action={client ? 'Enregistrer' : 'Créer'}
      onSave={save}
      reading={reading || !choices}
    >
      {choices && (
        <>
          <Identity form={form} change={change} isNew={!client} save={save} />
          <AddressAndZone form={form} change={change} zones={offeredZones(choices.zones)} />
          <Terms form={form} change={change} save={save} />
          {visible.length > 0 && (
            <AssignedWarehouses
              warehouses={visible}
              ticked={form.warehouseIds}
              onChange={(ids) => setTyped(tick(form, ids))}
            />
          )}
          {choices.categories.length > 0 && (
            <Category
              chosen={choices.categories.find(({ id }) => id === form.pricingCategoryId)?.name}
              id={form.pricingCategoryId}
              allowed={allowedCategories(choices.categories, visible, form.warehouseIds)}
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
  form: ClientForm;
  change: (field: Partial<ClientForm>) => void;
  /** The keyboard's own "done" saves, too. */
  save: () => void;
}

const Identity = ({ form, change, isNew, save }: SectionProps & { isNew: boolean }) => (
  <FormSection title="Identité">
    <Field
      label="Nom"
      required
      value={form.name}
      onChange={(name) => change({ name })}
      placeholder="Nom du client"
      autoFocus={isNew}
      onEnter={save}
    />
    <Field
      label="Email"
      kind="email"
      value={form.email}
      onChange={(email) => change({ email })}
      placeholder="nom@exemple.mg"
      onEnter={save}
    />
    <Field
      label="Téléphone"
      kind="phone"
      value={form.phone}
      onChange={(phone) => change({ phone })}
      placeholder="+261 ..."
      onEnter={save}
    />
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

function AddressAndZone({
  form,
  change,
  zones,
}: Omit<SectionProps, 'save'> & { zones: ReturnType<typeof offeredZones> }) {
  const [choosing, setChoosing] = useState(false);
  const title = 'Zone de livraison';
  const none = 'Aucune zone';
  return (
    <FormSection title="Adresse & Zone">
      <Field
        label="Adresse"
        lines={2}
        value={form.address}
        onChange={(address) => change({ address })}
        placeholder="Adresse"
      />
      {zones.length > 0 && (
        <PickerField
          label={title}
          displayValue={zones.find(({ id }) => id === form.deliveryZoneId)?.name}
          placeholder={none}
          onClick={() => setChoosing(true)}
        />
      )}
      {form.deliveryZoneId && (
        <ChoiceField
          label="Mode de frais"
          columns={4}
          options={FEE_MODES}
          value={form.deliveryFeeMode}
          onChange={(deliveryFeeMode) => change({ deliveryFeeMode })}
        />
      )}
      <PickerSheet
        open={choosing}
        onClose={() => setChoosing(false)}
        title={title}
        options={zones.map(optionOf)}
        value={form.deliveryZoneId}
        onChange={(deliveryZoneId) => change({ deliveryZoneId })}
        searchable
        allowEmpty
        emptyLabel={none}
      />
    </FormSection>
  );
}

function Terms({ form, change, save }: SectionProps) {
  const field = (
    name:
      | 'paymentDueDays'
      | 'packagingDueDays'
      | 'merchandiseCeiling'
      | 'packagingCeiling'
      | 'outstandingDeliveryLimit',
  ) => ({
    value: form[name],
    onChange: (value: number | '') => change({ [name]: value }),
    onEnter: save,
  });
  return (
    <>
      <FormSection title="Échéances">
        <div className="client-form__pair">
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
}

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

function Category({ id, chosen, allowed, onChoose }: CategoryProps) {
  const [choosing, setChoosing] = useState(false);
  const title = 'Catégorie tarifaire';
  const none = 'Aucune (prix par défaut)';
  return (
    <>
      {!onChoose && id && <Note text="🔒 Catégorie définie automatiquement par l'entrepôt." />}
      <PickerField
        label={title}
        displayValue={chosen}
        placeholder={none}
        disabled={!onChoose}
        onClick={() => setChoosing(true)}
      />
      <PickerSheet
        open={choosing}
        onClose={() => setChoosing(false)}
        title={title}
        options={allowed.map(optionOf)}
        value={id}
        onChange={(categoryId) => onChoose?.(categoryId)}
        searchable
        allowEmpty
        emptyLabel={none}
      />
    </>
  );
}

const optionOf = ({ id, name = id, description }: { id: string; name?: string; description?: string | null }) => ({
  value: id,
  label: name,
  sublabel: description ?? undefined,
});
