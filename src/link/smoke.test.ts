import { expect, test, vi } from 'vitest';
import type { Slip } from '../../dev-server/areas/slipBook';
import { businessOf, connectBridge } from '../../tests/support/business';
import { createPhone, type TestPhone } from '../../tests/support/phone';
import { WAITING_PRESS } from '../../tests/support/press';

const ADDRESS = { host: '192.168.1.10', port: 3443 };

/** The application as it starts on this phone. */
async function start(phone: TestPhone) {
  vi.resetModules();
  (await import('./platform')).installPlatform(phone.platform);
  const link = {
    ...(await import('./apiRequest')),
    ...(await import('./account')),
    ...(await import('../journal/marker')),
    ...(await import('../journal/record')),
    ...(await import('./wifi/etatWifi')),
    ...(await import('./wifi/pontLan')),
    ...(await import('./relay/relay')),
    ...(await import('./session')),
    ...(await import('../journal/verifierEnregistrement')),
    ...(await import('./wifi/wifiLocal')),
  };
  return { ...link, stop: (await import('./startLink')).startLink() };
}

type Link = Awaited<ReturnType<typeof start>>;

async function setUpByRelay(link: Link, room: string, pin: string) {
  link.enregistrerCodeServeur(room);
  expect(await link.pingServer()).toEqual({ ok: true, mode: 'server' });
  await link.pairPhone(pin);
}

/** As the setup screen does it: look who answers, then pair with exactly that certificate. */
async function setUpByWifi(link: Link, phone: TestPhone, pin: string) {
  const found = await link.lanProbe(ADDRESS.host, ADDRESS.port, 4000);
  if (!found.ok) throw new Error(found.code);
  expect(JSON.parse(found.texte)).toMatchObject({ mode: 'server', lanMobileEnabled: true });
  const { empreinte } = found;
  const paired = await link.lanRequest({
    ...ADDRESS,
    method: 'POST',
    path: '/api/_network/pair',
    empreinte,
    body: JSON.stringify({ machineId: link.getMachineId(), pin, clientName: 'ZUVI Mobile' }),
    connectTimeoutMs: 4000,
    timeoutMs: 20_000,
  });
  link.setPairingToken(paired.ok ? JSON.parse(paired.texte).token : null);
  const address = { adresses: [ADDRESS.host], adresse: ADDRESS.host, port: ADDRESS.port };
  link.enregistrerWifiLocal({ v: 1, ...address, empreinte, source: 'saisie', majLe: phone.now() });
}

test.each(['internet', 'wifi'] as const)(
  'from the first setup to a payment whose answer is lost, by %s: one record',
  async (road) => {
    const phone = createPhone();
    const business = businessOf(phone, { secret: '135791' });
    if (road === 'wifi') connectBridge(phone, business);
    const link = await start(phone);
    if (road === 'wifi') await setUpByWifi(link, phone, '135791');
    else await setUpByRelay(link, business.room, '135791');

    expect(await link.login('caisse', '135791')).toMatchObject({
      fullName: 'Mirana Lalankely',
      warehouseIds: ['3'],
    });
    // The sign-in also learns the server code by itself.
    await phone.advance(1000);
    expect(link.lireCodeServeur()).toBe(business.room);
    const warehouses = await link.apiRequest<{ id: string }[]>('/warehouses');
    link.setWarehouseId(warehouses.find(({ id }) => id === '3')!.id);
    expect(link.etatLiaison()).toMatchObject({ enLigne: true, chemin: road });

    // The second read is answered with "unchanged": the page gets the very same list.
    const customers = await link.apiRequest<unknown[]>('/clients');
    expect(customers).toHaveLength(business.records('clients').length);
    expect(await link.apiRequest('/clients')).toBe(customers);
    const answers = business.log.entries.filter(({ what }) => what === 'answer');
    expect(answers.at(-1)?.detail).toMatchObject({
      path: '/api/clients',
      status: 304,
      route: road === 'wifi' ? 'wifi' : 'relay',
    });

    const slip = business.collection<Slip>('settlement_slips').rows()[0]!;
    const party = { clientId: slip.clientId, clientName: slip.clientName };
    const pay = () =>
      link.recordDocument(WAITING_PRESS, 'paiement', slip.id, {
        entry: { signature: '50000' },
        find: (_, { id }) => link.paiementPresent(id),
        send: (key, { id }) =>
          link.apiRequest('/_operations/settlement-add-payment', {
            method: 'POST',
            idempotencyKey: key,
            body: {
              slipId: slip.id,
              payment: { id, type: 'payment', amount: 50_000, ...party },
              treasuryId: 'T1',
              movementDescription: `Paiement ${slip.number}`,
            },
          }),
      });
    // Nobody can tell at first what became of it.
    business.levers.loseNextAnswer({ path: 'settlement-add-payment', after: true });
    business.levers.refuseNext({ path: '/payments/', status: 503 });
    await expect(pay()).rejects.toMatchObject({ peutEtreEnregistre: true });
    expect(await pay()).toMatchObject({ outcome: 'same' });

    const found = (name: string, where: Record<string, unknown>) => business.collection(name).query({ where });
    expect(found('payments', { settlementSlipId: slip.id, amount: 50_000 })).toHaveLength(1);
    expect(found('treasury_movements', { description: `Paiement ${slip.number}` })).toMatchObject([
      { treasuryId: 'T1', type: 'in', amount: 50_000 },
    ]);
    expect(business.collection<Slip>('settlement_slips').get(slip.id)?.nuBalance).toBe(slip.nuBalance! - 50_000);
    link.stop();
  },
);
