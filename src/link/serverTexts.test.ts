import { describe, expect, test } from 'vitest';
import { masquerDetailsTechniques, messageErreurApi } from './serverTexts';

const NETWORK = 'Service ZUVI injoignable : vérifiez la connexion, puis réessayez.';
const DELAI = 'Délai dépassé : le service ZUVI n’a pas répondu à temps. Réessayez.';
const TECHNICAL =
  'Erreur technique : l’opération n’a pas abouti. Réessayez ; si cela continue, contactez l’assistance.';
const DISCONNECTED = 'Poste serveur déconnecté du relai : nouvel essai dans un instant';
const TOKEN = 'eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiIxIn0.c2lnbmF0dXJl';

test.each([
  [401, 'Invalid credentials', 'Identifiant ou mot de passe incorrect'],
  [401, ' INVALID CREDENTIALS. ', 'Identifiant ou mot de passe incorrect'],
  [401, 'Invalid credentials for this post', 'Invalid credentials for this post'],
  [429, 'Too many login attempts, wait 60 s', "Trop d'essais : attendez une minute puis réessayez"],
  [502, 'Bad Gateway', DISCONNECTED],
  [500, 'Bad Gateway', 'Bad Gateway'],
  [502, '', DISCONNECTED],
  [504, undefined, 'Le poste serveur n’a pas répondu à temps : réessayez dans un instant'],
  [0, '', 'Erreur du serveur (code 0)'],
  [0, 'Délai de requête dépassé', 'Délai de requête dépassé'],
  [500, 'fetch failed', NETWORK],
])('status %i with "%s" reads "%s"', (status, text, shown) => {
  expect(messageErreurApi(status, text)).toBe(shown);
});

describe('the sanitiser', () => {
  test.each([
    // A failure with nothing around it becomes a whole sentence, one within a message a few plain words.
    ['Request failed: ETIMEDOUT', DELAI],
    ['connect ECONNREFUSED 127.0.0.1:3000', NETWORK],
    [
      "Error invoking remote method 'db:get': Error: SQLITE_BUSY: database is locked",
      'Base de données occupée : réessayez dans un instant.',
    ],
    ['Vente refusée : SQLITE_BUSY: database is locked.', 'Vente refusée : base de données occupée.'],
    [
      'Copie (ENOSPC, write) puis envoi (socket hang up) abandonnés',
      'Copie (disque plein) puis envoi (service injoignable) abandonnés',
    ],
    ['UNIQUE constraint failed: clients.code', TECHNICAL],
    // Addresses.
    [
      'Envoi impossible vers https://relay.zuvi.invalid/v2/join. Recommencez.',
      'Envoi impossible vers le service ZUVI. Recommencez.',
    ],
    [
      'Envoi impossible vers relay.zuvi.invalid:443/v2, pas vers notzuvi.invalid',
      'Envoi impossible vers le service ZUVI, pas vers notzuvi.invalid',
    ],
    ['Cannot open https://relay.zuvi.invalid/v2/join', NETWORK],
    ['Adresse du poste : http://192.168.1.10:3443/x', 'Adresse du poste : http://192.168.1.10:3443/x'],
    ['See https://www.zuvi.example/help', 'See https://www.zuvi.example/help'],
    ['Réponse de http://user:secret@41.82.3.4/ et de http://[::1]:3000/x', 'Réponse de le service ZUVI et de ce poste'],
    [
      'Serveur 41.82.3.4:3443, poste localhost:3000, caisse 10.0.0.7, version 999.1.1.1',
      'Serveur le service ZUVI, poste ce poste, caisse 10.0.0.7, version 999.1.1.1',
    ],
    // Paths, settings, the database.
    ['Backup is at /home/awa/zuvi/backup', TECHNICAL],
    ['Copie dans C:\\Program Files\\Zuvi\\copie.db impossible', 'Copie dans cet emplacement impossible'],
    ['Copie dans \\\\caisse\\partage\\a.txt, puis /var/lib/zuvi/a', 'Copie dans cet emplacement, puis cet emplacement'],
    [
      'Réglez ZUVI_RELAY_URL et DB_PATH pour zuvi_data.db',
      'Réglez un réglage interne et un réglage interne pour la base de données',
    ],
    // Secrets and stack traces.
    [`Refusé : Bearer ${TOKEN}`, 'Refusé : une clé masquée'],
    [`Refusé pour www.token${TOKEN}, merci`, 'Refusé pour www.tokenune clé masquée, merci'],
    [
      'Lecture impossible : TypeError: x is not a function\r\n\r\n    at lire (serveur.js:12:5)\n    at main',
      'Lecture impossible : erreur technique',
    ],
    // Nothing technical.
    ['EPERM', 'EPERM'],
    ['Stock insuffisant\n at the depot', 'Stock insuffisant\n at the depot'],
  ])('%s', (text, shown) => {
    expect(masquerDetailsTechniques(text)).toBe(shown);
  });

  test('reads a very long text in one go, whatever it repeats', () => {
    const pieces = [
      'a',
      '1.',
      'a.',
      ' ',
      '\n',
      '\n at ',
      'eyJ',
      'eyJaaaaaaaa.',
      'Bearer ',
      'http://[',
      'C:\\a ',
      '\\\\a\\',
    ];
    pieces.push(
      '/home/',
      '1.2.3.4.',
      'near "',
      'ERR_',
      'TypeError ',
      'Failed a ',
      'a.js',
      'a.zuvi.invalid',
      'ENOENT: ',
      '!',
    );
    for (const piece of pieces) {
      const text = `http://x/${piece.repeat(100_000 / piece.length)} ENOENT é`;
      const start = performance.now();
      masquerDetailsTechniques(text);
      // One reading takes some 10 ms; a pattern that starts again from each letter takes many seconds.
      expect(performance.now() - start, piece).toBeLessThan(1000);
    }
  });
});
