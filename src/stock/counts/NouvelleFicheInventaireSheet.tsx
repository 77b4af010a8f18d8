import { NewFicheForm, type NewFicheProps } from '../NewFicheForm';
import { type CountScope, creerFicheInventaire, type FicheInventaire } from './comptageApi';

const PORTEES_INVENTAIRE: readonly { value: CountScope; label: string }[] = [
  { value: 'full', label: 'Tout' },
  { value: 'products', label: 'Produits' },
  { value: 'bottles', label: 'Bouteilles' },
  { value: 'crates', label: 'Casiers' },
];

export function NouvelleFicheInventaireSheet({ warehouseName, ...sheet }: NewFicheProps<FicheInventaire>) {
  return (
    <NewFicheForm
      {...sheet}
      title="Nouvelle fiche d’inventaire"
      heightPct={65}
      question="Que voulez-vous compter ?"
      scopes={PORTEES_INVENTAIRE}
      confirmation={(scope) => {
        const label = PORTEES_INVENTAIRE.find(({ value }) => value === scope)?.label.toLowerCase();
        return {
          title: 'Créer une fiche d’inventaire ?',
          message: warehouseName
            ? `Une fiche d’inventaire (${label}) sera ouverte pour ${warehouseName}. Vous saisissez, le bureau valide : rien n’est appliqué au stock depuis le téléphone.`
            : `Une fiche d’inventaire (${label}) sera ouverte. Vous saisissez, le bureau valide : rien n’est appliqué au stock depuis le téléphone.`,
        };
      }}
      create={creerFicheInventaire}
    />
  );
}
