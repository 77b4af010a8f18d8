import { useState } from 'react';
import { Button, SmallButton } from '../../kit/Button';
import { Name, Num } from '../../kit/Num';
import { BottomSheet } from '../../kit/sheets/BottomSheet';
import type { ProductPackaging } from '../productRecord';

interface DefaultPackagingChoiceSheetProps {
  titre: string;
  message: string;
  /** The packages that may take the place of the default one. */
  remplacants: readonly Pick<ProductPackaging, 'id' | 'label' | 'unitsPerPackage'>[];
  confirmLabel: string;
  danger: boolean;
  onAnnuler: () => void;
  /** Null: the product is proposed by the unit. */
  onConfirmer: (id: string | null) => void;
}

/** Asks what is proposed once the default package is not. */
export function DefaultPackagingChoiceSheet({ remplacants, ...question }: DefaultPackagingChoiceSheetProps) {
  const [chosen, setChosen] = useState(remplacants[0]?.id ?? null);
  const chip = (id: string | null) => ({
    pressed: id === chosen,
    icon: id === chosen ? ('default' as const) : undefined,
    onClick: () => setChosen(id),
  });
  return (
    <BottomSheet
      onClose={question.onAnnuler}
      title={question.titre}
      initialHeightPct={55}
      footer={
        <div className="buttons">
          <Button onClick={question.onAnnuler}>Annuler</Button>
          <Button
            look="main"
            tone={question.danger ? 'danger' : undefined}
            onClick={() => question.onConfirmer(chosen)}
          >
            {question.confirmLabel}
          </Button>
        </div>
      }
    >
      <p>{question.message}</p>
      {remplacants.length === 0 ? (
        <p>C’est le conditionnement par défaut : l’article sera proposé à l’unité.</p>
      ) : (
        <>
          <p>C’est le conditionnement par défaut. Choisissez celui à proposer à sa place :</p>
          <div className="chips">
            {remplacants.map(({ id, label, unitsPerPackage }) => (
              <SmallButton key={id} {...chip(id)}>
                <Name>{label}</Name> <Num>×{unitsPerPackage}</Num>
              </SmallButton>
            ))}
            <SmallButton {...chip(null)}>À l’unité (sans colis)</SmallButton>
          </div>
        </>
      )}
    </BottomSheet>
  );
}
