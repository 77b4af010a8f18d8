import { useEffect, useState } from 'react';
import { MSG_VERIFICATION_IMPOSSIBLE } from '../../journal/record';
import { useGuardedSend } from '../../journal/useGuardedSend';
import { vibrate } from '../../kit/gestures';
import { useOnline } from '../../kit/online';
import { useScreenState } from '../../kit/screenState';
import { useConfirm } from '../../kit/sheets/ConfirmProvider';
import { useLatest } from '../../kit/useLatest';
import { useWarehouse } from '../../kit/warehouses';
import type { PurchaseOrder } from '../purchaseOrder';
import { createPurchasePrice } from './changePurchasePrice';
import { createPurchaseEntry, type OpenedOrder } from './purchaseEntry';
import { createPurchasePress, MSG_DELAI } from './purchasePress';

interface Opener {
  /** `mayHaveChanged`: what the page shows of the orders may be past. */
  onClose: (mayHaveChanged: boolean) => void;
  /** The order is recorded, perhaps long after its form was closed. */
  onSuccess: (order: PurchaseOrder) => void;
}

/** One opening of the form: the entry, its button, and the way out. */
export function usePurchaseForm(opened: OpenedOrder, { onClose, onSuccess }: Opener) {
  const { warehouseId, allWarehouses, allowedWarehouseIds } = useWarehouse();
  const { online } = useOnline();
  const ask = useConfirm();
  const succeed = useLatest(onSuccess);
  const isNew = opened.order === undefined;
  const leave = () => onClose(form.press.mayHaveChanged());
  const guard = useGuardedSend(leave);
  /** Why a command was refused, if it was: that goes with the next change. */
  const [refusal, say] = useState<string | null>();
  const [form] = useState(() => {
    const surroundings = { warehouses: allWarehouses, allowedIds: allowedWarehouseIds, activeId: warehouseId };
    const entry = createPurchaseEntry(opened, surroundings);
    const press = createPurchasePress(entry, (order) => succeed.current(order));
    return { entry, press, price: createPurchasePrice(entry, say) };
  });
  const { press, price } = form;
  const { underWay } = useScreenState(press.sends);
  const [isAsking, setIsAsking] = useState(false);
  const offline = press.sends.isInDoubt() ? MSG_VERIFICATION_IMPOSSIBLE : msgOffline(isNew);

  const { alert, showAlert } = guard;
  useEffect(() => form.entry.subscribe(() => say(undefined)), [form]);
  // News of an order comes before why a command was refused.
  useEffect(() => {
    if (alert) say(undefined);
  }, [alert]);
  const isBusy = useLatest(guard.busy);
  useEffect(() => {
    let isOpen = true;
    void press.earlierNews(() => isOpen && !isBusy.current).then((news) => news && showAlert(news));
    return () => {
      isOpen = false;
    };
  }, [press, isBusy, showAlert]);
  const save = () => {
    if (guard.busy) return;
    if (!online) return vibrate(80);
    const isPricing = price.read().openFor !== null || price.read().sending;
    const reason = isPricing ? 'Terminez ou annulez « Modifier le PA » avant d’enregistrer le bon.' : press.refusal();
    say(reason);
    if (reason) vibrate(80);
    else guard.send(press.save, { timeoutText: MSG_DELAI });
  };

  const close = () => {
    if (guard.busy || isAsking || price.read().sending) return false;
    const { hasChangedPrice } = price.read();
    const loss = press.loss(hasChangedPrice);
    if (!loss) return leave();
    const kept = `Le prix d’achat modifié pendant la saisie reste enregistré chez « ${opened.supplier.name} ».`;
    setIsAsking(true);
    void ask({
      title: 'Abandonner ce bon ?',
      lignes: hasChangedPrice ? [loss, kept] : [loss],
      confirmLabel: 'Abandonner',
      cancelLabel: 'Continuer la saisie',
      danger: true,
    }).then((isLeft) => {
      setIsAsking(false);
      if (isLeft) leave();
    });
    return false;
  };

  return {
    ...form,
    isNew,
    /** The outcome of a send speaks of the entry as it stands. */
    isSending: guard.busy || underWay > 0,
    busy: guard.busy,
    online,
    alert: online ? (refusal ?? alert) : offline,
    say,
    /** Reads all lists again. */
    reload() {
      showAlert();
      say(undefined);
      form.entry.references.load();
    },
    save,
    close,
    leave,
  };
}

const msgOffline = (isNew: boolean): string =>
  isNew
    ? 'Pas de connexion. Rien n’a été enregistré et rien n’est gardé sur ce téléphone. Reconnectez-vous au Wi-Fi ou à Internet, puis touchez « Créer le BC ».'
    : 'Pas de connexion. Rien n’a été enregistré et rien n’est gardé sur ce téléphone. Reconnectez-vous au Wi-Fi ou à Internet, puis touchez « Enregistrer ».';
