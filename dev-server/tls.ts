import { pbkdf2Sync, X509Certificate } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { request as httpRequest, type IncomingMessage } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { dirname } from 'node:path';
import { connect } from 'node:tls';
import { generate } from 'selfsigned';
import { LanFailure, type LanLine } from './bridges';
import type { Business } from './core';
import { answerAtDoor } from './doors';

export interface Certificate {
  key: string;
  cert: string;
}

/** The server computer's two certificates, made at the first start. They are no secret: nothing but tests trusts them. */
export async function loadCertificates(file: string): Promise<readonly [Certificate, Certificate]> {
  try {
    const stored = JSON.parse(readFileSync(file, 'utf8')) as [Certificate, Certificate];
    if (stored.every(({ cert }) => Date.parse(new X509Certificate(cert).validTo) > Date.now())) return stored;
  } catch {
    // None yet, or unreadable.
  }
  const made = [await makeCertificate(), await makeCertificate()] as const;
  mkdirSync(dirname(file), { recursive: true });
  // Several servers may start at once: none may read half a file.
  writeFileSync(`${file}.${process.pid}`, JSON.stringify(made), { mode: 0o600 });
  renameSync(`${file}.${process.pid}`, file);
  return made;
}

async function makeCertificate(): Promise<Certificate> {
  const notAfterDate = new Date(Date.now() + 3_650 * 86_400_000);
  const options = { keyType: 'ec', algorithm: 'sha256', notAfterDate } as const;
  const { private: key, cert } = await generate([{ name: 'commonName', value: 'practice business' }], options);
  return { key, cert };
}

export const fingerprintOf = ({ cert }: Certificate) => hexDigits(new X509Certificate(cert));

const hexDigits = ({ fingerprint256 }: X509Certificate) => fingerprint256.replaceAll(':', '').toLowerCase();

/** The 12 digits that the server computer shows beside its PIN, for the user to compare with the phone's. */
export function controlCode(fingerprint: string, salt: string, rounds: number): string {
  const bytes = pbkdf2Sync(Buffer.from(fingerprint, 'hex'), salt, rounds, 8, 'sha256');
  const digits = String(bytes.readBigUInt64BE() % 10n ** 12n).padStart(12, '0');
  return digits.replace(/(.{4})(.{4})/, '$1 $2 ');
}

/** Opens the business's doors under one certificate, on a loopback port of their own. */
export async function openDoors(business: Business, certificate: Certificate) {
  const server = createServer(certificate, async (request, response) => {
    const { method = '', url = '', headers } = request;
    const body = await readText(request);
    const answer = await answerAtDoor(business, {
      method,
      path: url,
      headers: headers as Record<string, string>,
      body,
    });
    if (answer === 'cut') request.socket.destroy();
    else if (answer !== 'silence') {
      response.writeHead(answer.status, { 'content-type': 'application/json' }).end(answer.text);
    }
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  return {
    port: (server.address() as AddressInfo).port,
    stop() {
      server.close();
      server.closeAllConnections();
    },
  };
}

/** A TLS line to a loopback port. Whose certificate it is, the caller judges by its fingerprint. */
export function openTlsLine(port: number): Promise<LanLine> {
  return new Promise((resolve, reject) => {
    const socket = connect({ host: '127.0.0.1', port, rejectUnauthorized: false });
    socket.once('error', ({ code }: NodeJS.ErrnoException) => {
      reject(new LanFailure(code === 'ECONNREFUSED' ? 'PORT_FERME' : 'ERREUR_TLS'));
    });
    socket.once('secureConnect', () => {
      resolve({
        empreinte: hexDigits(socket.getPeerX509Certificate()!),
        exchange: ({ method, path, headers, body }) =>
          new Promise((answer, fail) => {
            const cut = () => fail(new LanFailure('COUPE'));
            httpRequest({ method, path, headers, createConnection: () => socket }, (response) => {
              readText(response).then((text) => answer({ status: response.statusCode!, text }), cut);
            })
              .on('error', cut)
              .end(body);
          }),
        end: () => socket.destroy(),
      });
    });
  });
}

export async function readText(message: IncomingMessage): Promise<string> {
  const parts: Buffer[] = [];
  for await (const part of message) parts.push(part as Buffer);
  return Buffer.concat(parts).toString('utf8');
}
