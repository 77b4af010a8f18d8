import { expect, test } from 'vitest';
import type { ResultatAppelLan } from './pontLan';
import { chooseAddresses, classifyAnswers } from './probe';

const eight = [1, 2, 3, 4, 5, 6, 7, 8].map((n) => `10.0.0.${n}`);
const lastNumbers = (addresses: string[]) => addresses.map((address) => Number(address.split('.')[3]));

test.each([
  // chosen, list, turn → probed, moved on by
  [null, eight.slice(0, 6), 5, [1, 2, 3, 4, 5, 6], 0],
  ['10.0.0.3', eight.slice(0, 4), 0, [3, 1, 2, 4], 0],
  ['10.0.0.1', eight, 0, [1, 2, 3, 4, 5, 6], 5],
  ['10.0.0.1', eight, 5, [1, 7, 8, 2, 3, 4], 5],
  [null, eight.slice(0, 7), 6, [7, 1, 2, 3, 4, 5], 6],
  // An address outside the list takes the place of the last one.
  ['10.0.0.9', eight, 0, [9, 1, 2, 3, 4, 5], 5],
])('the addresses to probe, chosen %s of %j at turn %i', (adresse, adresses, rotation, probed, turned) => {
  const choice = chooseAddresses({ adresse, adresses }, rotation);
  expect([lastNumbers(choice.adresses), choice.turned]).toEqual([probed, turned]);
});

const pong = (ping: object, status = 200): ResultatAppelLan => ({
  ok: true,
  status,
  texte: JSON.stringify(ping),
  empreinte: '',
});
const fail = (code: string, envoye = false, empreinte?: string) =>
  ({ ok: false, code, envoye, empreinte }) as ResultatAppelLan;
const unreachable = fail('INJOIGNABLE');
const unknown = fail('EMPREINTE_DIFFERENTE', false, 'unknown');
const foreign = fail('EMPREINTE_DIFFERENTE', false, 'foreign');
const late = fail('DELAI', true);
const old = pong({ ok: true, mode: 'server' });
const disabled = pong({ ok: true, mode: 'server', lanMobileEnabled: false });

test.each<[string, ResultatAppelLan[], string | null]>([
  ['another certificate before all else', [disabled, unknown], 'empreinte EMPREINTE_DIFFERENTE'],
  ['phones refused', [unreachable, disabled], 'desactive DESACTIVE'],
  ['stand-alone', [pong({ error: 'Access denied: Standalone mode' }, 403)], 'desactive DESACTIVE'],
  ['an old server computer', [old, unreachable], 'desactive SERVEUR_ANCIEN'],
  ['an old one beside one that refuses', [old, disabled], 'desactive DESACTIVE'],
  ['a failure of the phone itself', [unreachable, fail('ERREUR_INTERNE')], null],
  ['no Wi-Fi anywhere', [fail('PAS_DE_WIFI'), fail('PAS_DE_WIFI')], 'pas_de_wifi PAS_DE_WIFI'],
  ['no Wi-Fi for one address only', [fail('PAS_DE_WIFI'), unreachable], 'injoignable INJOIGNABLE'],
  ['a late answer', [foreign, late], 'injoignable DELAI'],
  ['a time limit before sending', [fail('DELAI')], 'injoignable INJOIGNABLE'],
  ['another device', [fail('PORT_FERME'), foreign], 'injoignable AUTRE_APPAREIL'],
  ['a closed port', [fail('ERREUR_TLS'), fail('PORT_FERME')], 'injoignable PORT_FERME'],
  ['no secure connection', [fail('ERREUR_TLS'), unreachable], 'injoignable ERREUR_TLS'],
  ['a page that is no ping', [pong({}, 404)], 'injoignable INJOIGNABLE'],
])('a lost probe: %s', (_, results, expected) => {
  const answers = results.map((result, i) => ({ address: eight[i]!, result }));
  const verdict = classifyAnswers(answers, (fingerprint) => fingerprint === 'foreign');
  expect(verdict && `${verdict.state} ${verdict.code}`).toBe(expected);
});
