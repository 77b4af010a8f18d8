import { IconButton } from '../kit/Button';
import { Note } from '../kit/Note';
import type { ConversionResult } from './conversion/confirmDelivery';

interface AvisResultatBlProps {
  resultat: ConversionResult;
  onFermer: () => void;
}

/** What became of an order: its delivery note, and what its user has to look at. */
export const AvisResultatBl = ({ resultat, onFermer }: AvisResultatBlProps) => {
  const { avis, detail, emballagesAjoutes, modifie } = resultat;
  return (
    <>
      <Note
        tone="success"
        title={avis}
        text={detail}
        button={<IconButton icon="close" label="Fermer" onClick={onFermer} />}
      />
      {emballagesAjoutes && <Note tone="warning" text={emballagesAjoutes} />}
      {modifie && <Note tone="warning" text={modifie} />}
    </>
  );
};
