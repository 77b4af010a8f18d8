import { gunzipSync, gzipSync } from 'node:zlib';
import { installPlatform } from '../../src/link/platform';
import { RelayConnection } from '../../src/link/relay/RelayConnection';
import { createPhone } from '../support/phone';
import { type Measurement, median } from './measurement';

const ROUNDS = 41;

/** How long each decompression and each parse of the current delivery took. */
const unzips: number[] = [];
const parses: number[] = [];
const { parse } = JSON;

/**
 * What an 8 MB answer costs through the relay connection, beside the bare decompression and parsing of the same text.
 *
 * The bare work is timed inside the delivery itself: measured apart, the two differ by what the garbage collector
 * happens to do, up to five times.
 */
export async function measureRelay(): Promise<Measurement[]> {
  const phone = createPhone();
  installPlatform(phone.platform);
  const relay = new RelayConnection('wss://relay.test');
  relay.setRoomCode('ERP-ABCDE-23456');
  const joining = relay.connect();
  const socket = phone.sockets[0]!;
  socket.open();
  socket.deliver({ type: 'connected' });
  await joining;

  const costBesideBareWork = async (body: string): Promise<number> => {
    const answer = relay.request('GET', '/api/settlement_slips');
    await phone.settle();
    const { requestId } = parse(socket.sent.pop()!);
    const frame = asReceived(`{"type":"response","requestId":"${requestId}","status":200,"headers":{},"body":${body}}`);

    unzips.length = parses.length = 0;
    const start = performance.now();
    socket.deliver(frame);
    await answer;
    // One parse is needed, the body's: any other is a cost of the connection.
    return (performance.now() - start) / (Math.max(...parses) + (unzips[0] ?? 0));
  };

  JSON.parse = (text) => timed(parses, () => parse(text));
  phone.platform.gunzip = async (bytes) => timed(unzips, () => gunzipSync(bytes).toString());
  const json = slipList(8_000_000);
  const bodies = { plain: json, compressed: `"${gzipSync(json).toString('base64')}","bodyEncoding":"gzip-b64"` };
  const measurements: Measurement[] = [];
  for (const [form, body] of Object.entries(bodies)) {
    const ratios: number[] = [];
    while (ratios.length < ROUNDS) ratios.push(await costBesideBareWork(body));
    const what = `An answer of 8 MB, ${form}, beside the bare work on it`;
    measurements.push({ what, measured: median(ratios), unit: 'times', target: 1.2 });
  }
  JSON.parse = parse;
  return measurements;
}

function timed<T>(times: number[], run: () => T): T {
  const start = performance.now();
  const result = run();
  times.push(performance.now() - start);
  return result;
}

/** The text in one piece, as a socket builds it from bytes: the engine reads a glued one more slowly. */
function asReceived(text: string): string {
  return Buffer.from(text).toString();
}

/** Slips of 3,000 customers, each with its documents. */
function slipList(size: number): string {
  const slips: string[] = [];
  for (let length = 0; length < size; length += slips.at(-1)!.length + 1) {
    const number = slips.length + 1;
    const client = { clientId: `CL-${(number * 7919) % 3000}`, clientName: `Épicerie ${(number * 7919) % 3000}` };
    const createdAt = new Date(1.8e12 + number * 977_000).toISOString();
    const documents = Array.from({ length: 1 + (number % 6) }, (_, i) => ({
      id: crypto.randomUUID(),
      type: i % 2 ? 'payment' : 'invoice',
      amount: (number * (i + 1) * 104_729) % 1_000_000,
      ...client,
    }));
    slips.push(
      JSON.stringify({
        id: crypto.randomUUID(),
        number: `BRD-${number}`,
        date: createdAt.slice(0, 10),
        createdAt,
        status: 'validated',
        ...client,
        nuBalance: (number * 7919) % 1_000_000,
        embBalance: (number * 31) % 50_000,
        documents,
        splitRule: 'corrected',
      }),
    );
  }
  return `[${slips.join()}]`;
}
