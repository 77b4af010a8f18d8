/** The labels of the dashboard, by the part of the page that shows them. */
export const LIBELLES = {
  title: 'Tableau de Bord',
  lastUpdate: 'Dernière mise à jour',
  refresh: 'Actualiser',
  overview: {
    treasuryBalance: 'Solde Trésorerie',
    todaySales: 'Ventes du Jour',
    invoices: (count: number) => (count > 1 ? `${count} factures` : `${count} facture`),
    last7Days: 'Revenus & Dépenses (7 derniers jours)',
    noData: 'Aucune donnée disponible',
    date: 'Date',
  },
  financial: {
    revenue: "Chiffre d'Affaires (Ce Mois)",
    profit: 'Bénéfice Net (Ce Mois)',
    expenses: 'Dépenses (Ce Mois)',
    vsLastMonth: 'vs mois dernier',
    recentTransactions: 'Transactions Récentes',
    income: 'Entrée',
    expense: 'Sortie',
  },
  debts: {
    customerDebts: 'Créances Clients',
    supplierDebts: 'Dettes Fournisseurs',
    total: 'Total',
    overdue: 'En Retard',
    pending: 'En Attente',
    agingBreakdown: 'Répartition par Ancienneté',
    thirtyDays: '<= 30 jours',
    sixtyDays: '31-60 jours',
    ninetyDays: '61-90 jours',
    overNinetyDays: '> 90 jours',
    dueDate: 'Échéance',
    overdueStatus: 'En retard',
    pendingStatus: 'En attente',
    partialStatus: 'Partiel',
  },
  sections: {
    treasuries: 'Trésoreries',
    overdueSlips: 'Bordereaux en retard',
    noOverdueSlip: 'Aucun bordereau en retard',
    overdueInvoices: 'Factures en retard (hors bordereau)',
  },
  table: {
    noTreasury: 'Aucune trésorerie',
    open: 'Ouverte',
    closed: 'Fermée',
    pendingPurchaseOrders: 'Bons de commande en cours',
    pendingDeliveryNotes: 'Bons de livraison en cours',
  },
};

/** The kinds of treasury, by their names in the records. */
export const TREASURY_TYPE_LABELS = new Map([
  ['cash', 'Espèces'],
  ['bank', 'Banque'],
  ['mobile_money', 'Mobile Money'],
]);
