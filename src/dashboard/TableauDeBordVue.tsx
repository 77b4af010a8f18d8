import { formatAriary } from '../kit/formats';
import { Nom, Num } from '../kit/Num';
import { LigneMontant, ListeCourte, Puce, SectionTableau, Tuile, type TuileProps } from './blocs';
import { CarteDettes } from './CarteDettes';
import type { EtatRetards, Lecture } from './chargement';
import {
  dateCourte,
  dateLongue,
  evolution,
  type Mois,
  retardsBordereaux,
  type Tableau,
  type Tresorerie,
  tresoreriesActives,
  voitFacturesEnRetard,
} from './donnees';
import { LIBELLES, TYPES_TRESORERIE } from './libelles';
import { FacturesEnRetard, SectionRetards } from './SectionRetards';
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
            nom={<bdi>{description}</bdi>}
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
            detail={TYPES_TRESORERIE.get(type) || type || '—'}
            puce={isOpen ? <Puce ton="entree">{table.open}</Puce> : <Puce ton="neutre">{table.closed}</Puce>}
          />
        ))}
      />
    </SectionTableau>
  );
}
