import { randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { z } from 'zod';
import type { Certificate } from '../../local-server.ts';
import { hashPassword, newPassword } from '../accounts/password.ts';
import { type Blobs, createBlobs } from './blobs.ts';
import { type BoxDatabase, openBoxDatabase } from './box-database.ts';
import { createLocalCertificate } from './local-certificate.ts';

/** Kept readable on purpose: these are the accounts that the terminal prints at each start. */
const PRINTED_ACCOUNTS_FILE = 'printed-accounts.json';
const CERTIFICATE_FILE = 'certificate.pem';
const CERTIFICATE_KEY_FILE = 'certificate-key.pem';

const printedAccountsSchema = z.array(
  z.object({ email: z.string(), password: z.string(), role: z.enum(['member', 'admin']) }),
);
export type PrintedAccount = z.infer<typeof printedAccountsSchema>[number];

export interface BoxFolder {
  /** Tells this box from another program that took its port. */
  readonly id: string;
  readonly accounts: readonly PrintedAccount[];
  readonly database: BoxDatabase;
  readonly blobs: Blobs;
  /** Kept, since sign-ins are bound to an address; 0 before there was one. */
  port(): number;
  keepPort(port: number): void;
  /** Stays the same over restarts; whoever is to trust it finds it in "certificate.pem". */
  certificate(): Certificate;
}

const FIRST_PEOPLE = [
  { email: 'anna@orvanta.test', name: 'Анна Соколова', role: 'member' },
  { email: 'admin@orvanta.test', name: 'Павел Лебедев', role: 'admin' },
] as const;

export async function openBoxFolder(folder: string): Promise<BoxFolder> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const database = openBoxDatabase(join(folder, 'box.db'));
  const accountsFile = join(folder, PRINTED_ACCOUNTS_FILE);
  const note = (name: string, value: string) => database.run('INSERT OR REPLACE INTO box VALUES (?, ?)', name, value);
  const noted = (name: string) =>
    database.first<{ value: string }>('SELECT value FROM box WHERE name = ?', name)?.value;

  const accounts = FIRST_PEOPLE.map(({ email, role }) => ({ email, password: newPassword(), role }));
  const hashes = noted('id') ? [] : await Promise.all(accounts.map(({ password }) => hashPassword(password)));
  // Two boxes may be started on a new folder at once: the second finds what the first has made.
  database.atomically(() => {
    if (noted('id')) return;
    for (const [index, { email, name, role }] of FIRST_PEOPLE.entries()) {
      database.run(
        'INSERT INTO people (id, email, name, role, password_hash, created_ms) VALUES (?, ?, ?, ?, ?, ?)',
        newIdentifier(),
        email,
        name,
        role,
        hashes[index]!,
        Date.now(),
      );
    }
    replaceFile(accountsFile, JSON.stringify(accounts, null, 2));
    note('id', newIdentifier());
  });

  return {
    id: noted('id')!,
    accounts: printedAccountsSchema.parse(JSON.parse(readFileSync(accountsFile, 'utf8'))),
    database,
    blobs: createBlobs(join(folder, 'files')),
    port: () => Number(noted('port') ?? 0),
    keepPort: (port) => void note('port', String(port)),
    certificate: () => readCertificate(folder),
  };
}

export const newIdentifier = () => randomBytes(9).toString('base64url');

function readCertificate(folder: string): Certificate {
  const [certFile, keyFile] = [join(folder, CERTIFICATE_FILE), join(folder, CERTIFICATE_KEY_FILE)];
  try {
    return { cert: readFileSync(certFile, 'utf8'), key: readFileSync(keyFile, 'utf8') };
  } catch {
    const made = createLocalCertificate();
    replaceFile(keyFile, made.key);
    replaceFile(certFile, made.cert);
    return made;
  }
}

function replaceFile(file: string, contents: string): void {
  writeFileSync(`${file}.tmp`, contents, { mode: 0o600 });
  renameSync(`${file}.tmp`, file);
}
