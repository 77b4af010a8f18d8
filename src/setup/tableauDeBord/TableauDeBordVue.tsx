import type { ReactNode } from 'react';
import { formatAriary } from '../../kit/formats';
import type { RoleIcone } from '../../kit/icones';
import { Nom, Num } from '../../kit/Num';
import { LigneMontant, ListeCourte, Puce, SectionTableau, Tuile, type TuileProps } from './blocs';
import type { EtatRetards, Lecture } from './chargement';
import {
  type DetteDetail,
  type DetteResume,
  dateCourte,
  dateLongue,
  evolution,
  joursEntiers,
  MAX_FACTURES_EN_RETARD,
  type Mois,
  type RetardLigne,
  retardsBordereaux,
  type Tableau,
  type Tresorerie,
  tresoreriesActives,
  voitFacturesEnRetard,
} from './donnees';
import { LIBELLES } from './libelles';
import './TableauDeBordVue.css';

const { overview, financial, debts, sections, table } = LIBELLES;

interface VueProps {
  lecture: Lecture;
  retards: EtatRetards;
  role: string | null;
  onReessayerRetards: () => void;
}

export function TableauDeBordVue({ lecture: { tableau }, retards, role, onReessayerRetards }: VueProps) {
  return (
    <>
      <Tuiles {...tableau} />
      <SectionRetards
        titre={sections.overdueSlips}
        vide={sections.noOverdueSlip}
        lignes={retardsBordereaux(tableau.debts.customers)}
      />
      {voitFacturesEnRetard(role) && <FacturesEnRetard retards={retards} onReessayer={onReessayerRetards} />}
      <CarteDettes titre={debts.customerDebts} icone="clients" dettes={tableau.debts.customers} clients />
      <CarteDettes titre={debts.supplierDebts} icone="carte" dettes={tableau.debts.suppliers} />
      <SeptJours jours={tableau.dailyChart} />
      <Transactions transactions={tableau.recentTransactions} />
      <SectionTresoreries tresoreries={tableau.treasuries} />
    </>
  );
}

function Tuiles({ financialMetrics: mois, ...chiffres }: Tableau) {
  const { treasuryBalance, todaySalesAmount, todaySalesCount, pendingOrdersCount, pendingDeliveryNotesCount } =
    chiffres;
  return (
    <div className="kpis">
      <Tuile
        large
        label={overview.treasuryBalance}
        icone="caisse"
        ton="info"
        valeur={montant(treasuryBalance)}
        alerte={Number(treasuryBalance) < 0}
      />
      <Tuile
        label={overview.todaySales}
        icone="point-de-vente"
        ton="success"
        valeur={montant(todaySalesAmount)}
        sousLigne={todaySalesCount != null && overview.invoices(todaySalesCount)}
      />
      <TuileMois label={financial.revenue} icone="rapports" ton="info" mois={mois.revenue} avecTaux />
      <TuileMois label={financial.profit} icone="finances" ton="success" mois={mois.profit} />
      <TuileMois label={financial.expenses} icone="baisse" ton="brand" mois={mois.expenses} avecTaux />
      <Tuile label={table.pendingPurchaseOrders} icone="bon-commande" ton="warning" valeur={pendingOrdersCount} />
      <Tuile label={table.pendingDeliveryNotes} icone="livraisons" ton="warning" valeur={pendingDeliveryNotesCount} />
    </div>
  );
}

const montant = (valeur?: number | null) => (valeur == null ? undefined : formatAriary(valeur));

interface TuileMoisProps extends Pick<TuileProps, 'label' | 'icone' | 'ton'> {
  mois?: Mois | null;
  /** How much it grew or fell, in percent. */
  avecTaux?: boolean;
}

export function TuileMois({ mois, avecTaux, ...tuile }: TuileMoisProps) {
  if (!mois) return <Tuile {...tuile} />;
  const taux = avecTaux && evolution(mois);
  const sousLigne = (
    <>
      {financial.vsLastMonth} : <Num>{formatAriary(mois.lastMonth)}</Num> {taux && <Num>({taux})</Num>}
    </>
  );
  return <Tuile {...tuile} valeur={formatAriary(mois.thisMonth)} alerte={mois.thisMonth < 0} sousLigne={sousLigne} />;
}

interface SectionRetardsProps {
  titre: string;
  vide: string;
  lignes: RetardLigne[];
  note?: string;
}

export function SectionRetards({ titre, vide, lignes, note }: SectionRetardsProps) {
  return (
    <SectionTableau titre={titre} icone="horloge">
      {note && <p className="tableau__note">{note}</p>}
      <ListeCourte vide={vide} lignes={lignes.map((ligne) => <LigneRetard key={ligne.id} {...ligne} />)} />
    </SectionTableau>
  );
}

function LigneRetard({ number, clientName, amount, dueDate, daysOverdue }: RetardLigne) {
  const jours = joursEntiers(daysOverdue);
  const detail = (
    <>
      {number && <Num>{number}</Num>}
      {number && ' · '}
      <Echeance date={dueDate} />
    </>
  );
  const puce = jours > 0 && (
    <Puce ton="retard">
      <Jours nombre={jours} />
    </Puce>
  );
  return <LigneMontant nom={<Nom>{clientName}</Nom>} montant={amount} detail={detail} puce={puce} />;
}

const Echeance = ({ date }: { date?: string | null }) => (
  <>
    {debts.dueDate} : <Num>{dateLongue(date)}</Num>
  </>
);

const Jours = ({ nombre }: { nombre: number }) => <Num>{nombre}j</Num>;

function FacturesEnRetard({ retards, onReessayer }: { retards: EtatRetards; onReessayer: () => void }) {
  const titre = sections.overdueInvoices;
  switch (retards.etat) {
    case 'chargement':
      return (
        <SectionTableau titre={titre} icone="horloge">
          <p className="tableau__vide" role="status">
            Chargement des factures en retard…
          </p>
        </SectionTableau>
      );
    case 'erreur':
      return (
        <SectionTableau titre={titre} icone="horloge">
          <div className="tableau__vide" role="alert">
            <p>Les factures en retard n’ont pas pu être lues : {retards.message}.</p>
            <button type="button" className="small-button" onClick={onReessayer}>
              Réessayer
            </button>
          </div>
        </SectionTableau>
      );
    case 'ok': {
      const { length } = retards.retards;
      const note = length >= MAX_FACTURES_EN_RETARD ? 'Les 50 plus anciennes seulement.' : undefined;
      return length > 0 && <SectionRetards titre={titre} vide="" lignes={retards.retards} note={note} />;
    }
  }
}

interface CarteDettesProps {
  titre: string;
  icone: RoleIcone;
  dettes: DetteResume;
  /** Customers' debts tell how many days they are late. */
  clients?: boolean;
}

export function CarteDettes({ titre, icone, dettes, clients = false }: CarteDettesProps) {
  const { thirtyDays, sixtyDays, ninetyDays, overNinetyDays } = dettes.byAge;
  return (
    <SectionTableau titre={titre} icone={icone}>
      <dl className="tableau__boites">
        <Part label={debts.total} montant={dettes.total} />
        <Part label={debts.overdue} montant={dettes.overdue} ton="brand" />
        <Part label={debts.pending} montant={dettes.pending} ton="warning" />
      </dl>
      <h3 className="tableau__sous-titre">{debts.agingBreakdown}</h3>
      <dl className="tableau__ages">
        <Part label={debts.thirtyDays} montant={thirtyDays} />
        <Part label={debts.sixtyDays} montant={sixtyDays} />
        <Part label={debts.ninetyDays} montant={ninetyDays} />
        <Part label={debts.overNinetyDays} montant={overNinetyDays} ton="brand" />
      </dl>
      <ListeCourte
        vide={overview.noData}
        lignes={dettes.details.map((dette) => (
          <LigneDette key={dette.id} {...dette} daysLate={clients ? dette.daysLate : 0} />
        ))}
      />
    </SectionTableau>
  );
}

function Part({ label, montant, ton }: { label: string; montant?: number; ton?: 'brand' | 'warning' }) {
  return (
    <div className={ton ? `tableau__part tableau__part--${ton}` : 'tableau__part'}>
      <dt>{label}</dt>
      <dd className={montant ? undefined : 'is-off'}>
        <Num>{formatAriary(montant)}</Num>
      </dd>
    </div>
  );
}

const PUCES_DETTE: Partial<Record<string, ReactNode>> = {
  overdue: <Puce ton="retard">{debts.overdueStatus}</Puce>,
  pending: <Puce ton="attente">{debts.pendingStatus}</Puce>,
  partial: <Puce ton="attente">{debts.partialStatus}</Puce>,
};

function LigneDette({ name, amount, dueDate, daysLate, status }: DetteDetail) {
  const jours = joursEntiers(daysLate);
  const detail = (
    <>
      <Echeance date={dueDate} />
      {jours > 0 && ' · '}
      {jours > 0 && <Jours nombre={jours} />}
    </>
  );
  const puce = PUCES_DETTE[status] ?? <Puce ton="neutre">{status}</Puce>;
  return <LigneMontant nom={<Nom>{name}</Nom>} montant={amount} detail={detail} puce={puce} />;
}

function SeptJours({ jours }: { jours: Tableau['dailyChart'] }) {
  const plusGrand = Math.max(1, ...jours.flatMap(({ revenue, expenses }) => [revenue, expenses]));
  const cellule = (montant: number, classe: string) => (
    <td className={classe}>
      <Num>{formatAriary(montant)}</Num>
      {montant > 0 && <span className="bar" style={{ width: `${(100 * montant) / plusGrand}%` }} />}
    </td>
  );
  return (
    <SectionTableau titre={overview.last7Days} icone="rapports">
      {jours.length === 0 ? (
        <p className="tableau__vide">{overview.noData}</p>
      ) : (
        <table className="days tableau__jours">
          <thead>
            <tr>
              <th className="caps">{overview.date}</th>
              <th className="caps">{financial.income}</th>
              <th className="caps">{financial.expense}</th>
            </tr>
          </thead>
          <tbody>
            {jours.map(({ date, revenue, expenses }) => (
              <tr key={date}>
                <td>
                  <Num>{dateCourte(date)}</Num>
                </td>
                {cellule(revenue, 'is-success')}
                {cellule(expenses, 'is-danger')}
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </SectionTableau>
  );
}

function Transactions({ transactions }: { transactions: Tableau['recentTransactions'] }) {
  return (
    <SectionTableau titre={financial.recentTransactions} icone="mouvements">
      <ListeCourte
        vide={overview.noData}
        lignes={transactions.map(({ id, description, amount, date, type }) => (
          <LigneMontant
            key={id}
            nom={description}
            montant={amount}
            detail={<Num>{dateLongue(date)}</Num>}
            puce={
              type === 'income' ? (
                <Puce ton="entree">{financial.income}</Puce>
              ) : (
                <Puce ton="sortie">{financial.expense}</Puce>
              )
            }
          />
        ))}
      />
    </SectionTableau>
  );
}

export function SectionTresoreries({ tresoreries }: { tresoreries: Tresorerie[] }) {
  return (
    <SectionTableau titre={sections.treasuries} icone="caisse">
      <ListeCourte
        vide={table.noTreasury}
        lignes={tresoreriesActives(tresoreries).map(({ id, name, label, balance, type = '', isOpen }) => (
          <LigneMontant
            key={id}
            nom={<Nom>{name || label || id}</Nom>}
            montant={balance}
            detail={table.treasuryTypes.get(type) || type || '—'}
            puce={isOpen ? <Puce ton="entree">{table.open}</Puce> : <Puce ton="neutre">{table.closed}</Puce>}
          />
        ))}
      />
    </SectionTableau>
  );
}
