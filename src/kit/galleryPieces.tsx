/* The pages of the gallery that show what a form, a detail page and a read are made of, each piece in its states. */
import { type ReactNode, useState } from 'react';
import { BandeauAvis, type FormNotice } from './BandeauAvis';
import { Button, IconButton, RoundButton, SmallButton } from './Button';
import { Chip } from './Chip';
import { DetailSection, InfoRow } from './DetailSection';
import { AmountInput } from './fields/AmountInput';
import { ChoiceField } from './fields/ChoiceField';
import { Field } from './fields/Field';
import { NumberField } from './fields/NumberField';
import { QuantityStepper } from './fields/QuantityStepper';
import { RadioRows } from './fields/RadioRows';
import { SearchField } from './fields/SearchField';
import { ToggleField } from './fields/ToggleField';
import { formatAriary, formatAriaryCompact } from './formats';
import { KpiTile } from './KpiTile';
import { FilterBar } from './lists/FilterBar';
import { ListCard } from './lists/ListCard';
import { PullToRefresh } from './lists/PullToRefresh';
import { RecordRow } from './lists/RecordRow';
import { TabBar } from './lists/TabBar';
import { Name, Num } from './Num';
import { PageHeader } from './PageHeader';
import { QuickActionTile } from './QuickActionTile';
import { ReadView } from './reads/ReadView';
import { useRead } from './reads/useRead';

const LONG_NAME = 'Grossiste Volatsara & Fils — dépôt annexe du marché couvert';

export function FormPieces() {
  const [text, setText] = useState('Chèque de la caisse principale');
  const [days, setDays] = useState<number | ''>(30);
  const [amount, setAmount] = useState<number | ''>(112_450_000);
  const [quantity, setQuantity] = useState<number | ''>(24);
  const [counted, setCounted] = useState<number | ''>('');
  const [method, setMethod] = useState<'cash' | 'mobile' | 'check' | 'bank'>('cash');
  const [type, setType] = useState<'cash' | 'bank' | 'mobile'>('cash');
  const [isDefault, setDefault] = useState(true);
  const [search, setSearch] = useState('volatsara');
  const BALANCE = 112_450_000;
  return (
    <main className="page">
      <PageHeader title="Formulaire" showBack />
      <div className="scroll stack">
        <Field label="Motif" required value={text} onChange={setText} help="Affiché dans l'historique de la caisse." />
        <Field label="Téléphone" kind="phone" icon="call" placeholder="+261 ..." value="" onChange={() => {}} />
        <Field label="Nom du client" value="" onChange={() => {}} error="Le nom est requis" />
        <Field label="Référence" kind="code" disabled value="BR-1234" onChange={() => {}} />
        <Field label="Adresse" lines={2} value={`${LONG_NAME}\nLot II F 23`} onChange={() => {}} />
        <Field label="Date du mouvement" kind="datetime" value="2027-01-04T14:05" onChange={() => {}} />
        <Field label="Mois" kind="month" value="2027-01" onChange={() => {}} />
        <NumberField
          label="Échéance"
          unit="jours"
          decimals={0}
          allowNegative={false}
          value={days}
          onChange={setDays}
          placeholder="0"
        />
        <AmountInput
          label="Montant à décaisser"
          value={amount}
          onChange={(typed) => setAmount(typed && Math.min(typed, BALANCE))}
          action={{ label: `Vider la caisse : ${formatAriary(BALANCE)}`, onClick: () => setAmount(BALANCE) }}
        />
        <AmountInput label="Plafond" value="" onChange={() => {}} error="Solde insuffisant" placeholder="∞" />
        <ChoiceField
          label="Méthode"
          options={[
            { value: 'cash', label: 'Espèces', icon: 'cash' },
            { value: 'mobile', label: 'Mobile Money', icon: 'mobile-money' },
            { value: 'check', label: 'Chèque', icon: 'check' },
            { value: 'bank', label: 'Virement', icon: 'bank-transfer', disabled: true },
          ]}
          value={method}
          onChange={setMethod}
        />
        <ChoiceField
          label="Type"
          columns={3}
          options={[
            { value: 'cash', label: 'Espèces', icon: 'cash' },
            { value: 'bank', label: 'Banque', icon: 'bank' },
            { value: 'mobile', label: 'Mobile Money', icon: 'mobile-money' },
          ]}
          value={type}
          onChange={setType}
        />
        <RadioRows
          label="Chemin vers le serveur"
          options={[
            { value: 'cash', label: <Name>{LONG_NAME}</Name> },
            { value: 'bank', label: 'Internet seulement', help: 'Toujours par Internet, comme avant.' },
            { value: 'mobile', label: 'Wi-Fi local seulement', disabled: true },
          ]}
          value={type}
          onChange={setType}
        />
        <div className="card card--rows">
          <ToggleField icon="warehouse" label={<Name>{LONG_NAME}</Name>} value={isDefault} onChange={setDefault} />
          <ToggleField label="Par défaut (vente)" text="Non" value={false} onChange={() => {}} />
          <ToggleField label="Achats" value disabled onChange={() => {}} />
        </div>
        <QuantityStepper
          label="Quantité"
          large
          lowest={1}
          shortcuts={[5, 10, 20, 50, 100]}
          units={Number(quantity) * 12}
          value={quantity}
          onChange={setQuantity}
        />
        <QuantityStepper value={counted} onChange={setCounted} highest={12} all={12} ariaLabel="Quantité rendue" />
        <QuantityStepper value={1500} onChange={() => {}} error />
        <SearchField value={search} onChange={setSearch} placeholder="Nom ou téléphone…" />
        <Buttons />
      </div>
    </main>
  );
}

function Buttons() {
  const row = (...buttons: ReactNode[]) => <div className="buttons">{buttons}</div>;
  const nothing = () => {};
  return (
    <>
      <Button look="main" onClick={nothing}>
        Encaisser <Num>{formatAriary(112_450_000)}</Num>
      </Button>
      <Button look="main" busy onClick={nothing}>
        Enregistrement…
      </Button>
      {row(
        <Button key="1" onClick={nothing}>
          Annuler
        </Button>,
        <Button key="2" look="accent" icon="tick" onClick={nothing}>
          Valider
        </Button>,
      )}
      {row(
        <Button key="1" tone="success" onClick={nothing}>
          Ouvrir
        </Button>,
        <Button key="2" tone="info" onClick={nothing}>
          Envoyer
        </Button>,
        <Button key="3" look="outline" tone="danger" onClick={nothing}>
          Refuser
        </Button>,
      )}
      <div className="chips">
        <SmallButton onClick={nothing}>Détail</SmallButton>
        <SmallButton tone="success" icon="receipts" onClick={nothing}>
          Encaisser
        </SmallButton>
        <SmallButton pressed onClick={nothing}>
          Choisi
        </SmallButton>
        <SmallButton disabled onClick={nothing}>
          Indisponible
        </SmallButton>
      </div>
    </>
  );
}

const NOTICES: FormNotice[] = [
  {
    cle: 'colis',
    niveau: 'erreur',
    message: 'Les colis de vente n’ont pas pu être lus (délai dépassé) : rien ne peut être ajouté.',
    action: { libelle: 'Réessayer', onClick() {} },
  },
  { cle: 'stock', niveau: 'avertissement', message: 'Stock des entrepôts illisible. La commande reste possible.' },
];

export function DetailPieces() {
  const [unfolded, setUnfolded] = useState(false);
  const phone = '+261 34 05 123 45';
  return (
    <main className="page">
      <PageHeader
        title="Fiche"
        showBack
        variant="primary"
        rightAction={<IconButton icon="edit" label="Modifier" onClick={() => {}} />}
      />
      <div className="scroll stack">
        <BandeauAvis avis={NOTICES} deplies={unfolded} onBasculer={() => setUnfolded(!unfolded)} />
        <div className="chips">
          <Chip tone="success" icon="open-lock">
            Ouverte
          </Chip>
          <Chip icon="lock">Fermée</Chip>
          <Chip tone="info">Fusionné</Chip>
        </div>
        <div className="quick-actions">
          <QuickActionTile icon="call" label="Appeler" tone="success" href={`tel:${phone.replace(/\s/g, '')}`} />
          <QuickActionTile icon="write" label="Email" tone="info" disabled href="mailto:" />
          <QuickActionTile icon="address" label="Itinéraire" tone="warning" href="geo:0,0?q=Lot%20II" />
        </div>
        <div className="quick-actions quick-actions--pairs">
          <QuickActionTile icon="add" label="Encaisser" text="Entrée" tone="success" onClick={() => {}} />
          <QuickActionTile icon="minus" label="Décaisser" text="Sortie" tone="warning" onClick={() => {}} />
          <QuickActionTile icon="transfer" label="Transférer" text="Inter-caisse" disabled onClick={() => {}} />
          <QuickActionTile icon="open-treasury" label="Clôturer" text="Fermeture" tone="brand" onClick={() => {}} />
        </div>
        <div className="kpis">
          <KpiTile large icon="treasury" tone="info" label="Solde" value={formatAriary(112_450_000)} />
          <KpiTile icon="rise" tone="success" label="Entrées" value={formatAriary(12_450_000)} text="14 mouvements" />
          <KpiTile icon="fall" tone="brand" label="Sorties" value={formatAriary(-845_500)} valueTone="brand" />
        </div>
        <div className="kpis kpis--three">
          <KpiTile label="Attendu" value={formatAriaryCompact(112_450_000)} />
          <KpiTile label="Encaissé" value={formatAriaryCompact(845_500)} valueTone="success" />
          <KpiTile label="Reste" />
        </div>
        <DetailSection title="Coordonnées">
          <InfoRow icon="call" label="Téléphone" value={<Num>{phone}</Num>} />
          <InfoRow icon="address" label="Adresse" value={<Name>{LONG_NAME}</Name>} />
          <InfoRow icon="code" label="ID" value="C1718000000000042" mono />
        </DetailSection>
        <DetailSection title="Plafonds crédit" text="Au 04/01/27" icon="finances">
          <InfoRow label="Plafond Marchandise (NU)" value={<Num>{formatAriary(112_450_000)}</Num>} />
          <InfoRow label="Limite bordereaux en cours" value={<Num>3</Num>} />
        </DetailSection>
        <DetailSection title="Échéances">{false}</DetailSection>
        <DetailSection title="Fournisseurs">
          <ul>
            <RecordRow icon="suppliers" title={<Name>{LONG_NAME}</Name>} isDefault facts={['PA 1 450 Ar', 'Réf 12']}>
              <IconButton icon="edit" label="Modifier" onClick={() => {}} />
            </RecordRow>
            <RecordRow icon="cash" title={<Num>{formatAriary(50_000)}</Num>} chip={<Chip>Annulée</Chip>} facts={[]} />
          </ul>
        </DetailSection>
      </div>
    </main>
  );
}

/** What the next reads give, in turn. */
const ANSWERS: (() => Promise<string[]>)[] = [
  () => Promise.reject(new Error('Délai de requête dépassé')),
  async () => ['Épicerie Rasoa', LONG_NAME],
  () => Promise.reject(new Error('Poste éteint.')),
  () => Promise.reject(Object.assign(new Error('Inconnu'), { status: 404 })),
];

export function ReadPieces() {
  const [filter, setFilter] = useState<'open' | 'closed' | 'all'>('open');
  const [tab, setTab] = useState<'all' | 'open'>('all');
  const [reads, setReads] = useState(0);
  const clients = useRead({
    of: 'clients',
    async read() {
      setReads(reads + 1);
      await new Promise((end) => setTimeout(end, 500));
      return ANSWERS[reads % ANSWERS.length]!();
    },
  });
  return (
    <main className="page">
      <PageHeader title="Lecture" subtitle={clients.reading ? 'Chargement…' : clients.data?.length} showBack />
      <FilterBar
        label="État"
        options={[
          { value: 'open', label: 'En attente', icon: 'clock', tone: 'warning', count: 1204 },
          { value: 'closed', label: 'Rapprochés', icon: 'tick', tone: 'success', count: null },
          { value: 'all', label: 'Tous', icon: 'filter' },
        ]}
        value={filter}
        onChange={setFilter}
      />
      <TabBar
        label="Caisses"
        options={[
          { value: 'all', label: 'Toutes', badge: 12 },
          { value: 'open', label: 'Ouvertes', badge: 3, tone: 'success' },
        ]}
        value={tab}
        onChange={setTab}
      />
      <PullToRefresh onRefresh={clients.refresh} className="list scroll--action">
        <ReadView read={clients} failed="Clients non chargés" missing="Tournée introuvable">
          {(list) => list.map((name) => <ListCard key={name} title={<Name>{name}</Name>} />)}
        </ReadView>
      </PullToRefresh>
      <RoundButton label="Nouveau client" onClick={clients.refresh} />
    </main>
  );
}
