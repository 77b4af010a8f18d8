/**
 * The kit, for people who look at it and for the browser tests. Not part of the built application: `npx vite`, then
 * /kit/gallery.html, with ?dir=rtl to turn it round. Its own pages: #/formulaire, #/fiche, #/lecture, #/saisie,
 * #/feuilles, #/liste.
 */
import { memo, type ReactNode, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { HashRouter, Route, Routes } from 'react-router';
import { Button, IconButton, RoundButton, SmallButton } from './Button';
import { Chip } from './Chip';
import { CLIENT_PALETTE, COLORS } from './colors';
import { EmptyState } from './EmptyState';
import { AmountInput } from './fields/AmountInput';
import { DecimalInput } from './fields/DecimalInput';
import { formatAriary } from './formats';
import { EntryPieces } from './galleryEntry';
import { DetailPieces, FormPieces, ReadPieces } from './galleryPieces';
import { useGo } from './go';
import { ListCard } from './lists/ListCard';
import { ListSkeleton } from './lists/ListSkeleton';
import { LongList } from './lists/LongList';
import { PullToRefresh } from './lists/PullToRefresh';
import { searchIn } from './lists/search';
import { Name, Num } from './Num';
import { PageHeader } from './PageHeader';
import { imprimerHtml, watchPrintErrors } from './printing/printing';
import { ticketFooter, ticketHeader, ticketPage, ticketRow } from './printing/thermalTicket';
import { BandeauReessayer } from './reads/BandeauReessayer';
import { ActionSheetItem } from './sheets/ActionSheetItem';
import { BottomSheet } from './sheets/BottomSheet';
import { BusyOverlay } from './sheets/BusyOverlay';
import { ConfirmProvider, useConfirm } from './sheets/ConfirmProvider';
import { watchHistory } from './sheets/modalStack';
import { PickerField, PickerSheet } from './sheets/PickerSheet';
import { TotalLine } from './TotalLine';
import { afficherInfo } from './toast';
import './styles/tokens.css';
import './styles/kit.css';

const LONG_NAME = 'Grossiste Volatsara & Fils — dépôt annexe du marché couvert'; // 60 letters
const CLIENTS = ['Épicerie Rasoa', LONG_NAME, 'Buvette des Trois Manguiers', 'Snack-bar Mahery'];
const TREASURIES = Array.from({ length: 300 }, (_, index) => ({
  value: String(index),
  label: `${index === 1 ? LONG_NAME : 'Caisse tournée Nord'} ${index}`,
  sublabel: formatAriary(112_450_000 - index * 1000),
  icon: 'treasury' as const,
}));

function Components() {
  const go = useGo();
  const [search, setSearch] = useState('');
  const [quantity, setQuantity] = useState<number | ''>('');
  const [amount, setAmount] = useState<number | ''>(112_450_000);
  const [treasury, setTreasury] = useState('');
  const [sheet, setSheet] = useState<'caisse' | 'paiement' | 'actions'>();
  const close = () => setSheet(undefined);
  return (
    <main className="page">
      <PageHeader
        title="Composants"
        subtitle="Tous les éléments du kit"
        search={{ value: search, onChange: setSearch }}
        rightAction={<IconButton icon="agenda" label="Feuilles" onClick={() => go('/feuilles')} />}
      />
      <PullToRefresh className="stack scroll--action" onRefresh={() => new Promise((end) => setTimeout(end, 1000))}>
        <div className="list">
          {CLIENTS.map((client, index) => (
            <ListCard
              key={client}
              title={<Name>{client}</Name>}
              titleRight={<Chip tone="brand">En cours</Chip>}
              breakdown={[
                { label: 'NU', value: formatAriary(index === 1 ? 112_450_000 : 845_500) },
                { label: 'Emb', value: formatAriary(index * 240_000), muted: index === 0 },
                { label: 'Somme', value: formatAriary(114_830_000), emphasis: true, color: COLORS.brand },
              ]}
              reference={`BR-00418${index}`}
              dateTime="12/06/25 09:41"
              statusColor={CLIENT_PALETTE[index]}
              onClick={() => go('/feuilles')}
              onLongPress={() => setSheet('actions')}
              footer={
                index === 3 && (
                  <div className="row-card__foot">
                    <SmallButton tone="success" onClick={() => setSheet('paiement')}>
                      Encaisser
                    </SmallButton>
                  </div>
                )
              }
            />
          ))}
        </div>
        <Button look="main" onClick={() => setSheet('paiement')}>
          Ajouter un paiement
        </Button>
        <PickerField
          label="Caisse"
          leadingIcon="treasury"
          displayValue={TREASURIES[Number(treasury)] && treasury ? TREASURIES[Number(treasury)]?.label : ''}
          onClick={() => setSheet('caisse')}
        />
        <div className="field">
          <span className="field__label">Quantité</span>
          <span className="field__box">
            <DecimalInput aria-label="Quantité" value={quantity} onChange={setQuantity} />
          </span>
          <output className="field__help">{JSON.stringify(quantity)}</output>
        </div>
        <div className="buttons">
          <Button onClick={() => afficherInfo('Document envoyé à l’imprimante.')}>Message</Button>
          <Button onClick={() => imprimerHtml(ticket(), 'Reçu', '58mm')}>Imprimer</Button>
        </div>
        <ListSkeleton rows={2} />
        <BandeauReessayer erreur={new Error('Délai de requête dépassé')} onRetry={() => {}} />
        <EmptyState icon="clock" ton="success" title="Aucun retard" message="Tous les recouvrements sont à jour." />
        <EmptyState
          variant="error"
          title="Bordereaux non chargés"
          message="Le poste serveur n’a pas répondu à temps : réessayez dans un instant."
          precision="Rien n’a été enregistré."
          action={{ label: 'Réessayer', onClick: () => {} }}
        />
      </PullToRefresh>
      <RoundButton icon="actions" label="Actions" showsLabel onClick={() => setSheet('actions')} />

      {sheet === 'caisse' && (
        <PickerSheet
          onClose={close}
          title="Choisir une caisse"
          options={TREASURIES}
          value={treasury}
          onChange={(chosen) => {
            setTreasury(chosen);
            setSheet('paiement');
          }}
          allowEmpty
        />
      )}
      {sheet === 'actions' && (
        <BottomSheet onClose={close} title="Actions disponibles" initialHeightPct={55}>
          <div>
            <ActionSheetItem
              icon="receipts"
              ton="success"
              label="Ajouter un paiement"
              sub="Encaisser un règlement client"
              onClick={() => setSheet('paiement')}
            />
            <ActionSheetItem
              icon="print"
              ton="brand"
              label="Imprimer 58 mm"
              sub="Reçu thermique étroit"
              onClick={close}
            />
            <ActionSheetItem icon="edit" label="Modifier" disabled onClick={close} />
            <ActionSheetItem icon="delete" danger label="Supprimer" sub="Vérifie d’abord les liens" onClick={close} />
          </div>
        </BottomSheet>
      )}
      {sheet === 'paiement' && (
        <BottomSheet
          onClose={close}
          title="Ajouter un paiement"
          initialHeightPct={88}
          alerte="Solde de caisse insuffisant. Rien n’a été enregistré."
          footer={
            <>
              <TotalLine label="Total à encaisser">
                <Num>{formatAriary(112_450_000)}</Num>
              </TotalLine>
              <Button look="main" onClick={close}>
                Encaisser <Num>{formatAriary(112_450_000)}</Num>
              </Button>
            </>
          }
        >
          <div className="subject">
            <p className="subject__name clamp-2">
              <Name>{LONG_NAME}</Name>
            </p>
            <p className="subject__line">
              Reste à payer <Num>{formatAriary(114_830_000)}</Num>
            </p>
          </div>
          <AmountInput label="NU (Marchandise)" value={amount} onChange={setAmount} />
        </BottomSheet>
      )}
    </main>
  );
}

const SLIPS = Array.from({ length: 300 }, (_, index) => ({
  id: index,
  client: `${CLIENTS[index % CLIENTS.length]} ${index}`,
  rest: 112_450_000 - index * 1000,
}));

const SlipCard = memo(function SlipCard({ id, client, rest }: (typeof SLIPS)[number]) {
  return (
    <ListCard
      title={<Name>{client}</Name>}
      titleRight={<Chip tone="brand">En cours</Chip>}
      breakdown={[
        { label: 'NU', value: formatAriary(rest) },
        { label: 'Emb', value: formatAriary(0), muted: true },
        { label: 'Somme', value: formatAriary(rest), emphasis: true },
      ]}
      reference={`BR-${id}`}
      dateTime="12/06/25 09:41"
      statusColor={CLIENT_PALETTE[id % 12]}
      onClick={() => {}}
    />
  );
});

/** As long as a list gets, to measure a typed letter and an opening sheet. */
function List() {
  const [search, setSearch] = useState('');
  const [open, setOpen] = useState(false);
  return (
    <main className="page">
      <PageHeader title="Liste" search={{ value: search, onChange: setSearch }} />
      <PullToRefresh className="list" onRefresh={() => {}}>
        <LongList items={searchIn(SLIPS, search, ({ client }) => [client])} heightPx={124}>
          {(slip) => <SlipCard key={slip.id} {...slip} />}
        </LongList>
      </PullToRefresh>
      <RoundButton icon="actions" label="Actions" showsLabel onClick={() => setOpen(true)} />
      {open && (
        <BottomSheet onClose={() => setOpen(false)} title="Actions disponibles" initialHeightPct={55}>
          <ActionSheetItem icon="print" label="Imprimer 58 mm" onClick={() => setOpen(false)} />
        </BottomSheet>
      )}
    </main>
  );
}

const ticket = () =>
  ticketPage({
    title: 'Reçu',
    paper: '58mm',
    printDelayMs: 300,
    body: [
      ticketHeader('REÇU D’ENCAISSEMENT', '12/06/25'),
      ticketRow('Client', LONG_NAME),
      ticketRow('Montant', formatAriary(112_450_000)),
      ticketFooter(),
    ],
  });

/** Sheets that replace each other, stand on each other, refuse to close or lead elsewhere. */
function Sheets() {
  const go = useGo();
  const confirm = useConfirm();
  const [openSheets, setOpenSheets] = useState<string[]>([]);
  const [busy, setBusy] = useState(false);
  const [answer, setAnswer] = useState('');
  const button = (text: string, action: () => void) => <Button onClick={action}>{text}</Button>;
  const sheet = (name: string, content: ReactNode) =>
    openSheets.includes(name) && (
      <BottomSheet
        onClose={() => {
          if (!busy) setOpenSheets((before) => before.filter((other) => other !== name));
        }}
        title={`Feuille ${name}`}
      >
        {content}
        {button('Tout fermer', () => setOpenSheets([]))}
      </BottomSheet>
    );
  return (
    <main className="page">
      <PageHeader title="Feuilles" showBack />
      <div className="scroll stack">
        {button('Ouvrir A', () => setOpenSheets(['A']))}
        {button('Attendre', () => {
          setBusy(true);
          setTimeout(() => setBusy(false), 20_000);
        })}
        <output>{answer}</output>
      </div>
      {sheet(
        'A',
        <>
          {button('Remplacer par B', () => setOpenSheets(['B']))}
          {button('Ouvrir B', () => setOpenSheets(['A', 'B']))}
          {button(busy ? 'Libérer' : 'Occuper', () => setBusy(!busy))}
          {button('Demander', async () => {
            setAnswer('…');
            setAnswer(
              String(await confirm({ title: 'Abandonner ?', message: 'La saisie sera perdue.', danger: true })),
            );
          })}
          {button('Demander deux fois', async () => {
            const answers = [confirm({ title: 'Première ?' }), confirm({ title: 'Seconde ?' })];
            setAnswer(String(await Promise.all(answers)));
          })}
          {button('Fermer et aller', () => {
            setOpenSheets([]);
            go('/page');
          })}
          {button('Fermer et remplacer', () => {
            setOpenSheets([]);
            go('/page', { replace: true });
          })}
          {button('Aller sans fermer', () => go('/page'))}
        </>,
      )}
      {sheet(
        'B',
        button('Ouvrir C', () => setOpenSheets(['A', 'B', 'C'])),
      )}
      {sheet('C', null)}
      {busy && openSheets.length === 0 && <BusyOverlay message="Enregistrement…" subtitle="Ne quittez pas la page" />}
    </main>
  );
}

function Page() {
  return (
    <main className="page">
      <PageHeader title="Page" showBack variant="primary" />
    </main>
  );
}

document.documentElement.dir = new URLSearchParams(window.location.search).get('dir') ?? 'ltr';
watchHistory();
watchPrintErrors();
createRoot(document.getElementById('root')!).render(
  <HashRouter useTransitions={false}>
    <ConfirmProvider>
      <div className="app">
        <Routes>
          <Route path="/" element={<Components />} />
          <Route path="/feuilles" element={<Sheets />} />
          <Route path="/liste" element={<List />} />
          <Route path="/page" element={<Page />} />
          <Route path="/formulaire" element={<FormPieces />} />
          <Route path="/fiche" element={<DetailPieces />} />
          <Route path="/lecture" element={<ReadPieces />} />
          <Route path="/saisie" element={<EntryPieces />} />
        </Routes>
      </div>
    </ConfirmProvider>
  </HashRouter>,
);
