import { expect, test } from 'vitest';
import { messageErreurRelai } from './relayTexts';

test.each([
  [{ code: 'rate_limited', error: 'protocol' }, /^Trop de connexions/],
  [{ error: 'Unsupported client' }, /^Version incompatible/],
  [{ error: 'Room not found' }, /^Code serveur introuvable/],
  [{ code: 'room_not_found', reason: 'HOST_OFFLINE' }, /^Poste serveur éteint/],
  [{ reason: 'relay_full' }, /saturé/],
  [{ reason: 'bye' }, undefined],
])('the refusal %o has its sentence', (refusal, sentence) => {
  const message = messageErreurRelai(refusal, false);
  if (sentence) expect(message).toMatch(sentence);
  else expect(message).toBeUndefined();
});

test('a phone that knows its server is not told to check the code', () => {
  expect(messageErreurRelai({ code: 'room_not_found' }, true)).toMatch(/^Poste serveur éteint/);
});
