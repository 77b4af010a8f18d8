import { useMemo, useState } from 'react';
import { useOnline } from '../../kit/online';
import { useScreenState } from '../../kit/screenState';
import { useLatest } from '../../kit/useLatest';
import type { Order } from '../../orders/orderRecord';
import type { ConversionResult } from './confirmDelivery';
import { createConversion } from './conversion';

interface Opener {
  onFait: (result: ConversionResult) => void;
  onHorsAttente: () => void;
}

/** The conversion of one order for as long as its sheet is open. */
export function useConversion(order: Order, opener: Opener, envoiEnCours: boolean) {
  const latest = useLatest(opener);
  const [conversion] = useState(() =>
    createConversion(order, {
      onFait: (result) => latest.current.onFait(result),
      onHorsAttente: () => latest.current.onHorsAttente(),
    }),
  );
  const { bc, phase } = useScreenState(conversion.state);
  const { online: enLigne } = useOnline();
  const view = useMemo(
    () => (phase.name === 'pret' ? conversion.view(phase, { enLigne, envoiEnCours }) : undefined),
    [conversion, phase, enLigne, envoiEnCours],
  );
  return { conversion, bc, phase, view, enLigne };
}
