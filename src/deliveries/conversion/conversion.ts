import { derniereLecture } from '../../kit/reads/derniereLecture';
import { createScreenState } from '../../kit/screenState';
import type { Warehouse } from '../../kit/warehouses';
import { messageOf } from '../../link/errors';
import { currentUser } from '../../link/session';
import type { Order } from '../../orders/orderRecord';
import { type ConversionResult, confirmerLivraison } from './confirmDelivery';
import { type ConversionView, etatConfirmation } from './confirmState';
import { montantsConversion } from './conversionAmounts';
import type { CeilingsRead } from './conversionCeilings';
import { cleEnvoyee, libererCleNonEnvoyee } from './conversionKey';
import { type ConversionLine, type LineWarehouses, withQuantity } from './conversionLines';
import { lecteurPlafonds, lireReferencesBl, lireStockLignes, type ReferencesRead } from './conversionReads';
import { lireDocument } from './conversionRequests';
import type { StockRead } from './conversionStock';
import { ouvrirTransformation } from './openConversion';

/** The sheet reads the order, refuses it, or shows it to be changed and confirmed. */
export type ConversionPhase =
  | { name: 'lecture' }
  | { name: 'refus'; message: string; horsAttente: boolean }
  | {
      name: 'pret';
      lignes: readonly ConversionLine[];
      entrepots: readonly Warehouse[];
      entrepotsIllisibles: string | null;
      entrepotsLignes: LineWarehouses;
      stock: StockRead;
      references: ReferencesRead;
      /** None while they are being read. */
      plafonds: CeilingsRead | undefined;
      relecture: boolean;
      /** What became of the last press. */
      message?: string;
      /** Reading again may help. */
      reessayer?: boolean;
    };

type Ready = Extract<ConversionPhase, { name: 'pret' }>;

export interface ConversionState {
  bc: Order;
  phase: ConversionPhase;
}

interface Listeners {
  /** The order has its delivery note. */
  onFait(result: ConversionResult): void;
  /** The order does not wait any more. */
  onHorsAttente(): void;
}

export type Conversion = ReturnType<typeof createConversion>;

/** One order on its way to its delivery note: what the sheet shows, and what its buttons do. */
export function createConversion(order: Order, listeners: Listeners) {
  const orderId = String(order.id ?? '');
  const state = createScreenState<ConversionState>({ bc: order, phase: { name: 'lecture' } });
  const { read } = state;
  /** What an earlier opening has asked for says nothing in the next one, nor after the last. */
  const openings = derniereLecture();
  /** Ceilings are read while others may be on their way: the latest count. */
  const ceilings = derniereLecture();
  let opening = 0;
  let reader = lecteurPlafonds();

  const change = (changes: Partial<Ready>) => {
    const { phase } = read();
    if (phase.name === 'pret') state.change({ phase: { ...phase, ...changes } });
  };
  const withReady = (run: (ready: Ready) => void) => {
    const { phase } = read();
    if (phase.name === 'pret') run(phase);
  };
  const setLines = (update: (lines: readonly ConversionLine[]) => readonly ConversionLine[]) =>
    withReady(({ lignes }) => change({ lignes: update(lignes), message: undefined }));

  async function open(): Promise<void> {
    opening = openings.demarrer();
    const own = opening;
    const ceilingsRead = ceilings.demarrer();
    state.change({ phase: { name: 'lecture' } });
    const found = await ouvrirTransformation({
      orderId,
      numero: order.number,
      compte: currentUser(),
      lecteurPlafonds: reader,
    });
    if (!openings.estLaDerniere(own)) return;
    switch (found.etat) {
      case 'pret': {
        const { bc, lecturePlafonds, etat: _, ...facts } = found;
        state.change({ bc, phase: { name: 'pret', ...facts, plafonds: undefined, relecture: false } });
        const plafonds = await lecturePlafonds;
        if (openings.estLaDerniere(own) && ceilings.estLaDerniere(ceilingsRead)) change({ plafonds });
        return;
      }
      case 'refus': {
        const { message, horsAttente = false } = found;
        state.change({ phase: { name: 'refus', message, horsAttente } });
        if (horsAttente) listeners.onHorsAttente();
        return;
      }
      default:
        listeners.onFait(found);
    }
  }

  return {
    state,
    /** Reads the order, and drops what was changed. */
    open,

    /** The sheet goes away. */
    end(): void {
      openings.demarrer();
      libererCleNonEnvoyee(orderId);
      reader = lecteurPlafonds();
    },

    /** What all that is known comes to. */
    view(ready: Ready, now: { enLigne: boolean; envoiEnCours: boolean }): ConversionView {
      return etatConfirmation({ ...ready, ...now, bc: read().bc, sendInDoubt: cleEnvoyee(orderId) });
    },

    /** A line without a quantity goes. */
    setQuantity: (id: string, quantity: number) =>
      setLines((lines) =>
        lines.flatMap((line) => (line.id !== id ? line : quantity > 0 ? withQuantity(line, quantity) : [])),
      ),

    removeLine: (id: string) => setLines((lines) => lines.filter((line) => line.id !== id)),

    chooseWarehouse: (id: string, warehouseId: string) =>
      withReady(({ entrepotsLignes }) =>
        change({ entrepotsLignes: { ...entrepotsLignes, [id]: warehouseId }, message: undefined }),
      ),

    /** Reads anew what the order is judged by; its lines stay as they are. */
    async reread({ consigne, frais }: ConversionView): Promise<void> {
      const { bc, phase } = read();
      if (phase.name !== 'pret' || phase.relecture) return;
      const own = opening;
      ceilings.demarrer();
      change({ relecture: true, message: undefined, reessayer: false });
      const { lignes } = phase;
      const fee = frais.etat === 'lu' ? frais.montant : bc.deliveryFee;
      const amounts = montantsConversion(lignes, fee, consigne.etat === 'lu' ? consigne.lignes : []);
      const [stock, references, plafonds] = await Promise.all([
        lireStockLignes(lignes),
        lireReferencesBl(bc, lignes),
        reader.lire(String(bc.clientId ?? ''), amounts),
      ]);
      if (openings.estLaDerniere(own)) change({ stock, references, plafonds, relecture: false });
    },

    /** Makes the delivery note of what the user sees. Whoever calls it keeps presses apart. */
    async confirm({ consigne, frais }: ConversionView, enLigne: boolean): Promise<void> {
      const { bc, phase } = read();
      if (phase.name !== 'pret') return;
      const { lignes, entrepots, entrepotsLignes } = phase;
      const own = opening;
      change({ message: undefined, reessayer: false });
      const isShown = consigne.etat === 'lu' && frais.etat === 'lu';
      const unreadable = [consigne, frais].find((part) => part.etat === 'illisible');
      const outcome = await confirmerLivraison({
        bc,
        lignes,
        enLigne,
        lecteurPlafonds: reader,
        entrepotsLignes: Object.fromEntries(
          lignes.flatMap(({ id }) => (entrepotsLignes[id] ? [[id, entrepotsLignes[id]]] : [])),
        ),
        affiche: isShown ? { consigne: consigne.lignes, frais: frais.montant } : undefined,
        raisonAffichage: unreadable?.etat === 'illisible' ? unreadable.message : undefined,
        nomEntrepot: (id) => entrepots.find((warehouse) => String(warehouse.id) === id)?.name ?? id,
      }).catch((error) => {
        const message = messageOf(error) || 'Erreur lors de la conversion';
        return { etat: 'incertain', message } as const;
      });
      if (!openings.estLaDerniere(own)) return;
      switch (outcome.etat) {
        case 'cree':
        case 'dejaCree':
          return listeners.onFait(outcome);
        case 'incertain':
          return change({ message: outcome.message });
        case 'autre':
          change({ lignes: [], message: outcome.message });
          return listeners.onHorsAttente();
        case 'refus': {
          const { stock, references, plafonds, message, reessayer, horsAttente } = outcome;
          if (plafonds) ceilings.demarrer();
          change({
            ...(stock && { stock }),
            ...(references && { references }),
            ...(plafonds && { plafonds }),
            ...(horsAttente && { lignes: [] }),
            message,
            reessayer,
          });
          if (horsAttente) listeners.onHorsAttente();
        }
      }
    },

    /** Whether the order is another one than the sheet was opened with, as another station may have changed it since. */
    async hasChanged(): Promise<boolean> {
      // The own note has changed it, and the next press asks about that.
      if (cleEnvoyee(orderId)) return false;
      const { bc, phase } = read();
      // It is being read anyway, or refused.
      if (phase.name !== 'pret') return false;
      const now = await lireDocument<Order>('orders', orderId);
      if (now.status === 'error') throw new Error(now.error);
      return now.status === 'notFound' || now.doc.updatedAt !== bc.updatedAt || now.doc.status !== bc.status;
    },
  };
}
