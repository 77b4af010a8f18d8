import type { Tone } from '../../kit/colors';
import type { IconName } from '../../kit/icons';

/** A right as the profile names it. */
interface ProfileRight {
  key: string;
  label: string;
}

interface GroupeDroitsProfil {
  id: string;
  title: string;
  icon: IconName;
  color: Tone | 'muted';
  permissions: readonly ProfileRight[];
}

/** What a user holds of one group, both in the order of the catalogue. */
export interface GroupRights {
  group: GroupeDroitsProfil;
  granted: readonly ProfileRight[];
}

export interface ProfileRights {
  groups: readonly GroupRights[];
  granted: number;
  total: number;
}

/** Sorts the catalogue by what `can` grants; an administrator holds everything. */
export function evaluateRights(admin: boolean, can: (right: string) => boolean): ProfileRights {
  const groups = CATALOGUE_DROITS_PROFIL.map((group) => ({
    group,
    granted: group.permissions.filter(({ key }) => admin || can(key)),
  }));
  const sum = (size: (group: GroupRights) => number) => groups.reduce((n, group) => n + size(group), 0);
  return {
    groups,
    granted: sum(({ granted }) => granted.length),
    total: sum(({ group }) => group.permissions.length),
  };
}

function group(
  id: string,
  title: string,
  icon: IconName,
  color: GroupeDroitsProfil['color'],
  labels: Record<string, string>,
): GroupeDroitsProfil {
  return { id, title, icon, color, permissions: Object.entries(labels).map(([key, label]) => ({ key, label })) };
}

/** The rights of the whole system. The phone itself tests fewer: the others are only shown. */
export const CATALOGUE_DROITS_PROFIL: readonly GroupeDroitsProfil[] = [
  group('navigation', 'Navigation', 'home', 'info', {
    'nav:dashboard': 'Tableau de bord',
    'nav:products': 'Produits',
    'nav:clients': 'Clients',
    'nav:suppliers': 'Fournisseurs',
    'nav:pos': 'Point de vente (POS)',
    'nav:sales': 'États / Rapports',
    'nav:settlements': 'Bordereaux clients',
    'nav:deliveries': 'Livraisons',
    'nav:movements': 'Mouvements de stock',
    'nav:warehouses': 'Entrepôts',
    'nav:treasury': 'Trésorerie',
    'nav:employees': 'Employés',
    'nav:supplier_settlements': 'Bordereaux fournisseurs',
    'nav:compta': 'Page Comptabilité',
    'nav:finances': 'Finances / Cash-flow',
    'nav:settings': 'Paramètres',
    'nav:manual': "Manuel d'utilisation",
  }),
  group('products', 'Produits & Stock', 'products', 'warning', {
    'products:view': 'Consulter le catalogue',
    'products:create': 'Créer un produit',
    'products:edit': 'Modifier un produit',
    'products:delete': 'Supprimer un produit',
    'products:view_prices': "Voir les prix d'achat/vente",
    'products:edit_prices': 'Modifier les prix',
    'products:adjust_stock': 'Ajuster le stock manuellement',
    'products:manage_bottles': 'Gérer les bouteilles',
    'products:manage_crates': 'Gérer les casiers',
    'products:manage_packagings': 'Gérer les emballages',
    'products:view_stock': 'Consulter le stock',
  }),
  group('clients', 'Clients', 'clients', 'info', {
    'clients:view': 'Consulter les clients',
    'clients:create': 'Créer un client',
    'clients:edit': 'Modifier un client',
    'clients:delete': 'Supprimer un client',
    'clients:toggle_status': 'Activer / désactiver',
    'clients:view_balance': 'Consulter le solde',
    'clients:set_pricing_category': 'Catégorie tarifaire',
    'clients:set_credit_ceiling': 'Plafond de crédit',
    'clients:pricing_categories': 'Gérer les catégories tarifaires',
    'clients:delivery_zones': 'Gérer les zones de livraison',
  }),
  group('pos', 'Point de vente (POS)', 'point-of-sale', 'success', {
    'pos:create_order': 'Créer une commande',
    'pos:validate_order': 'Valider une commande',
    'pos:apply_discount': 'Accorder une remise',
    'pos:manage_returns': 'Gérer les retours consignés',
    'pos:view_history': 'Consulter les ventes passées',
    'pos:cancel_order': 'Annuler une commande',
    'pos:edit_prices': 'Modifier les prix en commande',
  }),
  group('deliveries', 'Livraisons & Commandes', 'deliveries', 'info', {
    'deliveries:view': 'Consulter les livraisons',
    'deliveries:create_order': 'Créer un bon de commande',
    'deliveries:edit_order': 'Modifier un bon de commande',
    'deliveries:line_pricing_category': 'Changer le tarif d’une ligne',
    'deliveries:delete_order': 'Supprimer un bon de commande',
    'deliveries:cancel': 'Annuler un BC / BL',
    'deliveries:convert_to_bl': 'Transformer BC → BL',
    'deliveries:create_invoice': 'Créer une facture',
    'deliveries:print': 'Imprimer BC / BL / Facture',
    'deliveries:manage_vehicles': 'Gérer les véhicules',
  }),
  group('settlements', 'Bordereaux & Règlements', 'slips', 'brand', {
    'settlements:view': 'Consulter les bordereaux',
    'settlements:create': 'Créer un bordereau',
    'settlements:validate': 'Valider un bordereau',
    'settlements:cancel': 'Annuler un bordereau',
    'settlements:add_bl': 'Rattacher un BL',
    'settlements:remove_bl': 'Déplacer une facture',
    'settlements:payment': 'Encaisser une marchandise',
    'settlements:payment_packaging': 'Encaisser un emballage',
    'settlements:remove_payment': 'Supprimer un encaissement',
    'settlements:cancel_invoice': 'Annuler une facture',
    'settlements:rectify': 'Rectifier un bordereau',
    'settlements:remove_credit_note': 'Supprimer un avoir',
    'settlements:product_return': 'Enregistrer un retour de marchandise',
    'settlements:packaging_return': 'Enregistrer un retour de vides',
    'settlements:refund': 'Rembourser un client',
    'settlements:reschedule': 'Reporter le recouvrement',
    'settlements:litige': 'Gérer les litiges',
    'settlements:merge': 'Fusionner des bordereaux',
    'settlements:archive': 'Archiver un bordereau',
    'settlements:print': 'Imprimer un bordereau',
  }),
  group('treasury', 'Trésorerie', 'treasury', 'success', {
    'treasury:view': 'Voir les caisses',
    'treasury:create': 'Créer une caisse',
    'treasury:edit': 'Modifier une caisse',
    'treasury:delete': 'Supprimer une caisse',
    'treasury:open': 'Ouvrir une caisse',
    'treasury:close': 'Clôturer une caisse',
    'treasury:movement': 'Mouvement de trésorerie',
    'treasury:transfer': 'Transfert inter-caisses',
    'treasury:view_balance': 'Consulter les soldes',
    'treasury:view_history': 'Consulter les opérations',
  }),
  group('employees', 'Employés & RH', 'employees', 'info', {
    'employees:view': 'Consulter les employés',
    'employees:create': 'Créer un employé',
    'employees:edit': 'Modifier un employé',
    'employees:delete': 'Supprimer un employé',
    'employees:advance': 'Accorder une avance',
    'employees:absence': 'Enregistrer une absence',
    'employees:bonus': 'Accorder une prime',
    'employees:salary_payment': 'Enregistrer un salaire',
    'employees:view_salary': 'Consulter les fiches de paie',
    'employees:benefit': 'Gérer les avantages',
  }),
  group('suppliers', 'Fournisseurs & Achats', 'suppliers', 'muted', {
    'suppliers:view': 'Consulter les fournisseurs',
    'suppliers:create': 'Créer un fournisseur',
    'suppliers:edit': 'Modifier un fournisseur',
    'suppliers:delete': 'Supprimer un fournisseur',
    'suppliers:create_po': 'Créer une commande fournisseur',
    'suppliers:edit_po': 'Modifier une commande fournisseur',
    'purchases:edit_purchase_price': 'Modifier le PA à la saisie',
    'suppliers:delete_po': 'Supprimer une commande fournisseur',
    'suppliers:receive_po': 'Réceptionner commande',
    'suppliers:create_invoice': 'Créer une facture fournisseur',
    'suppliers:cancel_invoice': 'Annuler une facture fournisseur',
    'suppliers:product_return': 'Retourner de la marchandise',
    'suppliers:empty_return': 'Retour emballages',
    'suppliers:payment': 'Payer un fournisseur',
    'suppliers:create_settlement': 'Bordereau fournisseur',
  }),
  group('warehouses', 'Entrepôts & Transferts', 'transfer', 'warning', {
    'warehouses:view': 'Consulter les entrepôts',
    'warehouses:create': 'Créer un entrepôt',
    'warehouses:edit': 'Modifier un entrepôt',
    'warehouses:delete': 'Supprimer un entrepôt',
    'warehouses:view_stock': 'Consulter le stock par entrepôt',
    'warehouses:transfer': 'Créer un transfert',
    'warehouses:edit_transfer': 'Modifier un transfert',
    'warehouses:validate_transfer': 'Valider (expédier)',
    'warehouses:receive_transfer': 'Réceptionner un transfert',
    'warehouses:cancel_transfer': 'Annuler un transfert',
    'warehouses:archive_transfer': 'Archiver un transfert',
    'warehouses:receive_merchandise': 'Réceptionner de la marchandise',
    'warehouses:dispatch_merchandise': 'Expédier de la marchandise',
    'warehouses:receive_empty': 'Réceptionner des vides',
    'warehouses:dispatch_empty': 'Expédier des vides',
    'warehouses:inventory': 'Faire un inventaire',
    'warehouses:casse': 'Faire une fiche de casse',
    'warehouses:inventory_mobile': 'Saisir un inventaire au téléphone',
    'warehouses:casse_mobile': 'Saisir une casse au téléphone',
    'warehouses:inventory_view_stock': 'Voir le stock pendant un comptage',
    'warehouses:adjust_stock': 'Ajuster le stock d’un entrepôt',
  }),
  group('movements', 'Mouvements de stock', 'movements', 'muted', {
    'movements:view': 'Consulter les mouvements',
    'movements:export': 'Exporter les mouvements',
  }),
  group('states', 'États & Rapports', 'reports', 'info', {
    'states:view': 'Consulter les rapports',
    'states:settlements': 'Rapport bordereaux clients',
    'states:sales': 'Rapport ventes',
    'states:supplier_settlements': 'Rapport bordereaux fournisseurs',
    'states:purchases': 'Rapport achats',
    'states:client_returns': 'Rapport retours clients',
    'states:supplier_returns': 'Rapport retours fournisseurs',
    'states:treasury': 'Rapport trésorerie',
    'states:stock_products': 'Rapport mouvements NU',
    'states:stock_packaging': 'Rapport mouvements emballage',
    'states:export': 'Exporter un rapport',
    'states:print': 'Imprimer un rapport',
  }),
  group('finances', 'Finances & Cash-flow', 'finances', 'success', {
    'finances:view': 'Consulter les finances',
    'finances:manage_expenses': 'Gérer les dépenses manuelles',
    'finances:export': 'Exporter les finances',
  }),
  group('supplier_settlements', 'Bordereaux fournisseurs', 'supplier-slips', 'muted', {
    'supplier_settlements:create': 'Créer un bordereau fournisseur',
    'supplier_settlements:delete_payment': 'Supprimer un paiement',
    'supplier_settlements:merge': 'Fusionner des bordereaux fournisseurs',
  }),
  group('settings', 'Administration', 'settings', 'brand', {
    'settings:company': 'Infos société',
    'settings:preferences': 'Modifier les préférences',
    'settings:users': 'Gérer les utilisateurs',
    'settings:audit': 'Consulter le journal des actions',
    'settings:backup': 'Sauvegarder les données',
    'settings:network': 'Réseau / multi-poste',
    'settings:database': 'Gérer la base de données',
    'settings:reset': 'Réinitialiser BD',
  }),
];
