/**
 * `npm run bench`: builds the client, measures it and prints the numbers beside what they may be at most. Some only:
 * `npm run bench -- start slips`. All of it is measured in one run on a shared machine: a number far from the last one
 * is worth a second run.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { measureAgenda } from './agenda';
import { measureClients } from './clients';
import { measureDeliveries } from './deliveries';
import { measureDrawnRows } from './drawnRows';
import { measureLanguages } from './languages';
import { print } from './measurement';
import { measureOrders } from './orders';
import { measureProducts } from './products';
import { measurePurchases } from './purchases';
import { measureReceipts } from './receipts';
import { measureRelay } from './relay';
import { measureSettlements } from './settlements';
import { measureSlips } from './slips';
import { measureStaff } from './staff';
import { measureStart } from './start';
import { measureStock } from './stock';
import { measureSuppliers } from './suppliers';
import { measureTaps } from './taps';

const MEASUREMENTS = {
  relay: measureRelay,
  start: measureStart,
  taps: measureTaps,
  languages: measureLanguages,
  slips: measureSlips,
  rows: measureDrawnRows,
  agenda: measureAgenda,
  clients: measureClients,
  products: measureProducts,
  receipts: measureReceipts,
  orders: measureOrders,
  purchases: measurePurchases,
  deliveries: measureDeliveries,
  stock: measureStock,
  suppliers: measureSuppliers,
  staff: measureStaff,
  settlements: measureSettlements,
};

const wanted = process.argv.slice(2);
const client = await mkdtemp(join(tmpdir(), 'bench-client-'));
try {
  const options = { configFile: 'vite.config.ts', mode: 'practice', logLevel: 'error' } as const;
  await build({ ...options, build: { outDir: client } });
  const input = 'src/kit/gallery.html';
  await build({ ...options, build: { outDir: join(client, 'gallery'), rollupOptions: { input } } });

  console.log(`Processor slowed six times, machine's load ${loadavg()[0]!.toFixed(1)}`);
  for (const [name, measure] of Object.entries(MEASUREMENTS)) {
    if (wanted.length > 0 && !wanted.includes(name)) continue;
    for (const measurement of await measure(client)) print(measurement);
  }
} finally {
  await rm(client, { recursive: true });
}
