import { useEffect, useRef } from 'react';
import { useGo } from '../kit/go';
import { OrderFormSheet } from '../orders/OrderFormSheet';
import type { ClientSheet } from './clientSheets';

/** A new order, taken on the customer's own page. */
export function ClientOrderSheet({ client: { id, name }, close, confirm, onOutstanding }: ClientSheet) {
  const go = useGo();
  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  const onSuccess = async (orderId: string, clientName: string) => {
    // The answer may come when the user has closed the sheet and opened another one.
    if (isOpen.current) close();
    onOutstanding?.();
    const opensOrder = await confirm({
      title: 'Bon de commande enregistré',
      message: `Le bon de commande de ${clientName} est enregistré.`,
      confirmLabel: 'Voir le bon',
      cancelLabel: 'Rester ici',
    });
    if (opensOrder) go(`/livraisons/order-${orderId}`);
  };
  return <OrderFormSheet initialClient={{ id, name }} onClose={close} onSuccess={onSuccess} />;
}
