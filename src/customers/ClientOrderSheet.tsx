import { useEffect, useRef } from 'react';
import { useConfirm } from '../kit/ConfirmProvider';
import { useGo } from '../kit/go';
import { OrderFormSheet } from '../orders/OrderFormSheet';
import type { Client } from './clientRecord';

interface ClientOrderSheetProps {
  client: Pick<Client, 'id' | 'name'>;
  onClose: () => void;
  onRecorded: () => void;
}

/** A new order, taken on the customer's own page. */
export function ClientOrderSheet({ client: { id, name }, onClose, onRecorded }: ClientOrderSheetProps) {
  const confirm = useConfirm();
  const go = useGo();
  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  const onSuccess = async (orderId: string) => {
    // The answer may come when the user has closed the sheet and opened another one.
    if (isOpen.current) onClose();
    onRecorded();
    const opensOrder = await confirm({
      title: 'Bon de commande enregistré',
      message: `Le bon de commande de ${name} est enregistré.`,
      confirmLabel: 'Voir le bon',
      cancelLabel: 'Rester ici',
    });
    if (opensOrder) go(`/livraisons/order-${orderId}`);
  };
  return <OrderFormSheet open initialClient={{ id, name }} onClose={onClose} onSuccess={onSuccess} />;
}
