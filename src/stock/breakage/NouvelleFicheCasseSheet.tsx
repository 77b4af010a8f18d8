import { NewFicheForm, type NewFicheProps } from '../NewFicheForm';
import { type BreakageScope, creerFicheCasse, type FicheCasse } from './casseApi';

const SCOPES: readonly { value: BreakageScope; label: string }[] = [
  { value: 'product', label: 'Produits' },
  { value: 'packaging', label: 'Emballages' },
];

export function NouvelleFicheCasseSheet({ warehouseName, ...sheet }: NewFicheProps<FicheCasse>) {
  return (
    <NewFicheForm
      {...sheet}
      title="Nouvelle fiche de casse"
      heightPct={60}
      question="Que s’est-il cassé ?"
      scopes={SCOPES}
      confirmation={(scope) => {
        const goods = scope === 'product' ? 'produits' : 'emballages';
        return {
          title: 'Créer une fiche de casse ?',
          message: warehouseName
            ? `Une fiche de casse (${goods}) sera ouverte pour ${warehouseName}. Le bureau la validera.`
            : `Une fiche de casse (${goods}) sera ouverte. Le bureau la validera.`,
        };
      }}
      create={creerFicheCasse}
    />
  );
}
