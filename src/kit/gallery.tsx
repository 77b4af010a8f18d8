/**
 * The kit on one page, for people who look at it and for the browser tests. Not part of the built application:
 * `npx vite`, then /kit/gallery.html, with ?dir=rtl to turn it round.
 */
import { memo, type ReactNode, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { HashRouter, Route, Routes } from 'react-router';
import { ActionSheetItem } from './ActionSheetItem';
import { useAller } from './aller';
import { BandeauReessayer } from './BandeauReessayer';
import { BottomSheet } from './BottomSheet';
import { BusyOverlay } from './BusyOverlay';
import { ConfirmProvider, useConfirm } from './ConfirmProvider';
import { BANDES_CLIENT, COULEURS } from './couleurs';
import { DecimalInput } from './DecimalInput';
import { EmptyState } from './EmptyState';
import { formatAriary } from './formats';
import { Icone } from './icones';
import { imprimerHtml } from './impression';
import { ListCard } from './ListCard';
import { ListeLongue } from './ListeLongue';
import { ListSkeleton } from './ListSkeleton';
import { Nom, Num } from './Num';
import { PageHeader } from './PageHeader';
import { PickerField, PickerSheet } from './PickerSheet';
import { PullToRefresh } from './PullToRefresh';
import { ecouterHistorique } from './pileModale';
import { correspondRecherche, normaliserRecherche } from './recherche';
import { enteteTicket, ligneTicket, pageTicket, piedTicket } from './ticketThermique';
import { afficherInfo } from './toast';
import './styles/tokens.css';
import './styles/kit.css';

const NOM_LONG = 'Grossiste Volatsara & Fils — dépôt annexe du marché couvert'; // 60 letters
const CLIENTS = ['Épicerie Rasoa', NOM_LONG, 'Buvette des Trois Manguiers', 'Snack-bar Mahery'];
const CAISSES = Array.from({ length: 300 }, (_, rang) => ({
  value: String(rang),
  label: `${rang === 1 ? NOM_LONG : 'Caisse tournée Nord'} ${rang}`,
  sublabel: formatAriary(112_450_000 - rang * 1000),
  icon: 'caisse' as const,
}));

function Composants() {
  const aller = useAller();
  const [recherche, setRecherche] = useState('');
  const [quantite, setQuantite] = useState<number | ''>('');
  const [caisse, setCaisse] = useState('');
  const [feuille, setFeuille] = useState<'caisse' | 'paiement' | 'actions'>();
  const fermer = () => setFeuille(undefined);
  return (
    <main className="page">
      <PageHeader
        title="Composants"
        subtitle="Tous les éléments du kit"
        search={{ value: recherche, onChange: setRecherche }}
        rightAction={
          <button type="button" className="icon-button tap" aria-label="Feuilles" onClick={() => aller('/feuilles')}>
            <Icone role="agenda" taille={22} />
          </button>
        }
      />
      <PullToRefresh className="stack scroll--action" onRefresh={() => new Promise((fin) => setTimeout(fin, 1000))}>
        <div className="list">
          {CLIENTS.map((client, rang) => (
            <ListCard
              key={client}
              title={<Nom>{client}</Nom>}
              titleRight={<span className="chip chip--brand">En cours</span>}
              breakdown={[
                { label: 'NU', value: formatAriary(rang === 1 ? 112_450_000 : 845_500) },
                { label: 'Emb', value: formatAriary(rang * 240_000), muted: rang === 0 },
                { label: 'Somme', value: formatAriary(114_830_000), emphasis: true, color: COULEURS.brand },
              ]}
              reference={`BR-00418${rang}`}
              dateTime="12/06/25 09:41"
              statusColor={BANDES_CLIENT[rang]}
              onClick={() => aller('/feuilles')}
              onLongPress={() => setFeuille('actions')}
              footer={
                rang === 3 && (
                  <div className="row-card__foot">
                    <button
                      type="button"
                      className="small-button small-button--success"
                      onClick={() => setFeuille('paiement')}
                    >
                      <span>Encaisser</span>
                    </button>
                  </div>
                )
              }
            />
          ))}
        </div>
        <button type="button" className="button button--main tap" onClick={() => setFeuille('paiement')}>
          <span>Ajouter un paiement</span>
        </button>
        <PickerField
          label="Caisse"
          leadingIcon="caisse"
          displayValue={CAISSES[Number(caisse)] && caisse ? CAISSES[Number(caisse)]?.label : ''}
          onClick={() => setFeuille('caisse')}
        />
        <div className="field">
          <span className="field__label">Quantité</span>
          <span className="field__box">
            <DecimalInput aria-label="Quantité" value={quantite} onChange={setQuantite} />
          </span>
          <output className="field__help">{JSON.stringify(quantite)}</output>
        </div>
        <div className="buttons">
          <button type="button" className="button tap" onClick={() => afficherInfo('Document envoyé à l’imprimante.')}>
            <span>Message</span>
          </button>
          <button type="button" className="button tap" onClick={() => imprimerHtml(ticket(), 'Reçu', '58mm')}>
            <span>Imprimer</span>
          </button>
        </div>
        <ListSkeleton rows={2} />
        <BandeauReessayer erreur={new Error('Délai de requête dépassé')} onRetry={() => {}} />
        <EmptyState icon="horloge" ton="success" title="Aucun retard" message="Tous les recouvrements sont à jour." />
        <EmptyState
          variant="error"
          title="Bordereaux non chargés"
          message="Le poste serveur n’a pas répondu à temps : réessayez dans un instant."
          precision="Rien n’a été enregistré."
          action={{ label: 'Réessayer', onClick: () => {} }}
        />
      </PullToRefresh>
      <button type="button" className="fab tap" onClick={() => setFeuille('actions')}>
        <Icone role="actions" taille={22} />
        Actions
      </button>

      <PickerSheet
        open={feuille === 'caisse'}
        onClose={fermer}
        title="Choisir une caisse"
        options={CAISSES}
        value={caisse}
        onChange={(choisie) => {
          setCaisse(choisie);
          setFeuille('paiement');
        }}
        allowEmpty
      />
      <BottomSheet open={feuille === 'actions'} onClose={fermer} title="Actions disponibles" initialHeightPct={55}>
        <div>
          <ActionSheetItem
            icon="encaissements"
            ton="success"
            label="Ajouter un paiement"
            sub="Encaisser un règlement client"
            onClick={() => setFeuille('paiement')}
          />
          <ActionSheetItem
            icon="imprimer"
            ton="brand"
            label="Imprimer 58 mm"
            sub="Reçu thermique étroit"
            onClick={fermer}
          />
          <ActionSheetItem icon="modifier" label="Modifier" disabled onClick={fermer} />
          <ActionSheetItem icon="supprimer" danger label="Supprimer" sub="Vérifie d’abord les liens" onClick={fermer} />
        </div>
      </BottomSheet>
      <BottomSheet
        open={feuille === 'paiement'}
        onClose={fermer}
        title="Ajouter un paiement"
        initialHeightPct={88}
        alerte="Solde de caisse insuffisant. Rien n’a été enregistré."
        footer={
          <>
            <p className="total-line">
              <span>Total à encaisser</span>
              <b>
                <Num>{formatAriary(112_450_000)}</Num>
              </b>
            </p>
            <button type="button" className="button button--main tap">
              <span>
                Encaisser <Num>{formatAriary(112_450_000)}</Num>
              </span>
            </button>
          </>
        }
      >
        <div className="subject">
          <p className="subject__name clamp-2">
            <Nom>{NOM_LONG}</Nom>
          </p>
          <p className="subject__line">
            Reste à payer <Num>{formatAriary(114_830_000)}</Num>
          </p>
        </div>
        <div className="field">
          <span className="field__label">NU (Marchandise)</span>
          <span className="field__box field__box--amount">
            <input
              className="field__input"
              inputMode="decimal"
              aria-label="NU (Marchandise)"
              defaultValue="112 450 000"
            />
            <span className="field__unit">Ar</span>
          </span>
        </div>
      </BottomSheet>
    </main>
  );
}

const BORDEREAUX = Array.from({ length: 300 }, (_, rang) => ({
  id: rang,
  client: `${CLIENTS[rang % CLIENTS.length]} ${rang}`,
  reste: 112_450_000 - rang * 1000,
}));

const CarteBordereau = memo(function CarteBordereau({ id, client, reste }: (typeof BORDEREAUX)[number]) {
  return (
    <ListCard
      title={<Nom>{client}</Nom>}
      titleRight={<span className="chip chip--brand">En cours</span>}
      breakdown={[
        { label: 'NU', value: formatAriary(reste) },
        { label: 'Emb', value: formatAriary(0), muted: true },
        { label: 'Somme', value: formatAriary(reste), emphasis: true },
      ]}
      reference={`BR-${id}`}
      dateTime="12/06/25 09:41"
      statusColor={BANDES_CLIENT[id % 12]}
      onClick={() => {}}
    />
  );
});

/** As long as a list gets, to measure a typed letter and an opening sheet. */
function Liste() {
  const [recherche, setRecherche] = useState('');
  const [ouverte, setOuverte] = useState(false);
  const requete = normaliserRecherche(recherche);
  return (
    <main className="page">
      <PageHeader title="Liste" search={{ value: recherche, onChange: setRecherche }} />
      <PullToRefresh className="list" onRefresh={() => {}}>
        <ListeLongue elements={BORDEREAUX.filter(({ client }) => correspondRecherche(client, requete))} hauteurPx={124}>
          {(bordereau) => <CarteBordereau key={bordereau.id} {...bordereau} />}
        </ListeLongue>
      </PullToRefresh>
      <button type="button" className="fab tap" onClick={() => setOuverte(true)}>
        Actions
      </button>
      <BottomSheet open={ouverte} onClose={() => setOuverte(false)} title="Actions disponibles" initialHeightPct={55}>
        <ActionSheetItem icon="imprimer" label="Imprimer 58 mm" onClick={() => setOuverte(false)} />
      </BottomSheet>
    </main>
  );
}

const ticket = () =>
  pageTicket({
    titre: 'Reçu',
    papier: '58mm',
    delaiImpressionMs: 300,
    corps: [
      enteteTicket('REÇU D’ENCAISSEMENT', '12/06/25'),
      ligneTicket('Client', NOM_LONG),
      ligneTicket('Montant', formatAriary(112_450_000)),
      piedTicket(),
    ],
  });

/** Sheets that replace each other, stand on each other, refuse to close or lead elsewhere. */
function Feuilles() {
  const aller = useAller();
  const confirmer = useConfirm();
  const [ouvertes, setOuvertes] = useState<string[]>([]);
  const [occupee, setOccupee] = useState(false);
  const [reponse, setReponse] = useState('');
  const bouton = (texte: string, action: () => void) => (
    <button type="button" className="button tap" onClick={action}>
      <span>{texte}</span>
    </button>
  );
  const feuille = (nom: string, contenu: ReactNode) => (
    <BottomSheet
      open={ouvertes.includes(nom)}
      onClose={() => {
        if (!occupee) setOuvertes((avant) => avant.filter((autre) => autre !== nom));
      }}
      title={`Feuille ${nom}`}
    >
      {contenu}
      {bouton('Tout fermer', () => setOuvertes([]))}
    </BottomSheet>
  );
  return (
    <main className="page">
      <PageHeader title="Feuilles" showBack />
      <div className="scroll stack">
        {bouton('Ouvrir A', () => setOuvertes(['A']))}
        {bouton('Attendre', () => {
          setOccupee(true);
          setTimeout(() => setOccupee(false), 20_000);
        })}
        <output>{reponse}</output>
      </div>
      {feuille(
        'A',
        <>
          {bouton('Remplacer par B', () => setOuvertes(['B']))}
          {bouton('Ouvrir B', () => setOuvertes(['A', 'B']))}
          {bouton(occupee ? 'Libérer' : 'Occuper', () => setOccupee(!occupee))}
          {bouton('Demander', async () => {
            setReponse('…');
            setReponse(
              String(await confirmer({ title: 'Abandonner ?', message: 'La saisie sera perdue.', danger: true })),
            );
          })}
          {bouton('Demander deux fois', async () => {
            const reponses = [confirmer({ title: 'Première ?' }), confirmer({ title: 'Seconde ?' })];
            setReponse(String(await Promise.all(reponses)));
          })}
          {bouton('Fermer et aller', () => {
            setOuvertes([]);
            aller('/page');
          })}
          {bouton('Fermer et remplacer', () => {
            setOuvertes([]);
            aller('/page', { replace: true });
          })}
          {bouton('Aller sans fermer', () => aller('/page'))}
        </>,
      )}
      {feuille(
        'B',
        bouton('Ouvrir C', () => setOuvertes(['A', 'B', 'C'])),
      )}
      {feuille('C', null)}
      <BusyOverlay
        open={occupee && ouvertes.length === 0}
        message="Enregistrement…"
        subtitle="Ne quittez pas la page"
      />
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
ecouterHistorique();
createRoot(document.getElementById('root')!).render(
  <HashRouter useTransitions={false}>
    <ConfirmProvider>
      <div className="app">
        <Routes>
          <Route path="/" element={<Composants />} />
          <Route path="/feuilles" element={<Feuilles />} />
          <Route path="/liste" element={<Liste />} />
          <Route path="/page" element={<Page />} />
        </Routes>
      </div>
    </ConfirmProvider>
  </HashRouter>,
);
