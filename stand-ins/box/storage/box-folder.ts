/*
 * Opens a box's folder on the disk and gathers what lives there: tables, blobs, secrets, identity,
 * port, certificate and the first accounts. The database is opened first, because the identity,
 * the port and the accounts are read from its tables. The first passwords also go to a JSON file,
 * as the table has only their hashes, and firstAccounts keeps the two in step. The identity and
 * the accounts are settled once at opening, while the port and the certificate are read again at
 * each call.
 */
import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { z } from 'zod';
import type { Certificate } from '../../local-server.ts';
import { hashPassword, newPassword } from '../accounts/password.ts';
import type { Role } from '../accounts/sessions.ts';
import { type Blobs, createBlobs } from './blobs.ts';
import { type BoxDatabase, openBoxDatabase } from './box-database.ts';
import { createLocalCertificate } from './local-certificate.ts';
import { createSecrets, type Secrets } from './secrets.ts';

/** Kept readable on purpose: these are the accounts that the terminal prints at each start. */
const PRINTED_ACCOUNTS_FILE = 'printed-accounts.json';
const CERTIFICATE_FILE = 'certificate.pem';
const CERTIFICATE_KEY_FILE = 'certificate-key.pem';

/**
 * The role isn't kept in the file: it is read from the people table, so a role changed later is
 * shown as it is now.
 */
const firstPasswordsSchema = z.array(z.object({ email: z.string(), password: z.string() }));

export interface PrintedAccount {
  readonly email: string;
  readonly password: string;
  readonly role: Role;
}

export interface BoxFolder {
  /** Tells this box from another program that took its port. */
  readonly id: string;
  /** One of each role, for trying out: a member, an administrator, an owner. */
  readonly accounts: readonly PrintedAccount[];
  readonly database: BoxDatabase;
  readonly blobs: Blobs;
  readonly secrets: Secrets;
  /** Kept, since sign-ins are bound to an address; 0 before there was one. */
  port(): number;
  keepPort(port: number): void;
  /** Stays the same over restarts; whoever is to trust it finds it in "certificate.pem". */
  certificate(): Certificate;
}

/**
 * These are matched by email alone: another address here adds an account and leaves the old one
 * standing.
 */
const FIRST_PEOPLE = [
  { email: 'anna@orvanta.test', name: 'Анна Соколова', role: 'member' },
  { email: 'admin@orvanta.test', name: 'Павел Лебедев', role: 'admin' },
  { email: 'owner@orvanta.test', name: 'Ольга Мельникова', role: 'owner' },
] as const;

export async function openBoxFolder(folder: string): Promise<BoxFolder> {
  // Only the owner of the process may enter the folder. The mode counts when the folder is made;
  // one that exists keeps its own.
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const database = openBoxDatabase(join(folder, 'box.db'));
  const note = (name: string, value: string) => database.run('INSERT OR REPLACE INTO box VALUES (?, ?)', name, value);
  const noted = (name: string) =>
    database.first<{ value: string }>('SELECT value FROM box WHERE name = ?', name)?.value;
  // An identifier is made at every opening but kept only when there is none yet, which is why the
  // id can be read below without a check for absence.
  database.run('INSERT OR IGNORE INTO box VALUES (?, ?)', 'id', newIdentifier());

  return {
    id: noted('id')!,
    accounts: await firstAccounts(database, join(folder, PRINTED_ACCOUNTS_FILE)),
    database,
    blobs: createBlobs(join(folder, 'files')),
    secrets: createSecrets(join(folder, 'secrets.key')),
    // Values are kept as text, so the port is turned back into a number here.
    port: () => Number(noted('port') ?? 0),
    keepPort: (port) => void note('port', String(port)),
    certificate: () => readCertificate(folder),
  };
}

/**
 * Makes the first people who are missing, then gives those whose first password still works. On a
 * later start with nobody missing, it only reads.
 */
async function firstAccounts(database: BoxDatabase, file: string): Promise<PrintedAccount[]> {
  const isMissing = ({ email }: { readonly email: string }) =>
    !database.first('SELECT 1 FROM people WHERE email = ?', email);
  // Hashing is awaited here, ahead of the transaction, because the work given to atomically is
  // synchronous and can't wait.
  const missing = await Promise.all(
    FIRST_PEOPLE.filter(isMissing).map(async (person) => {
      const password = newPassword();
      return { ...person, password, hash: await hashPassword(password) };
    }),
  );
  // Two boxes may be started on a new folder at once: the second finds what the first has made.
  database.atomically(() => {
    // Asked again under the write lock. With nobody missing the list is empty, so this also
    // returns and leaves the file alone.
    if (!missing.some(isMissing)) return;
    for (const { email, name, role, hash } of missing) {
      database.run(
        'INSERT INTO people (id, email, name, role, password_hash, created_ms) VALUES (?, ?, ?, ?, ?, ?)',
        newIdentifier(),
        email,
        name,
        role,
        hash,
        Date.now(),
      );
    }
    // Drops the old password of a person who is made again: with A and B in the file and only B's
    // row gone, A's entry stays and B's is replaced.
    const others = readFirstPasswords(file).filter(({ email }) => !missing.some((person) => person.email === email));
    // Written inside the transaction: if this fails, the new rows are rolled back too, and no
    // account is left whose password nobody was told.
    replaceFile(file, JSON.stringify([...others, ...missing.map(({ email, password }) => ({ email, password }))]));
  });

  return readFirstPasswords(file).flatMap(({ email, password }) => {
    const account = database.first<{ role: Role }>(
      'SELECT role FROM people WHERE email = ? AND NOT banned AND NOT password_changed',
      email,
    );
    // An empty list drops the entry from the result, so people who are gone, banned or have chosen
    // another password aren't printed.
    return account ? [{ email, password, role: account.role }] : [];
  });
}

/**
 * No file means no passwords yet, but a file of another shape throws and stops the opening.
 */
function readFirstPasswords(file: string) {
  return existsSync(file) ? firstPasswordsSchema.parse(JSON.parse(readFileSync(file, 'utf8'))) : [];
}

/**
 * Nine random bytes make exactly twelve URL-safe characters, with no padding.
 */
export const newIdentifier = () => randomBytes(9).toString('base64url');

/**
 * If either half can't be read, both are made anew, since a key fits only its own certificate.
 */
function readCertificate(folder: string): Certificate {
  const [certFile, keyFile] = [join(folder, CERTIFICATE_FILE), join(folder, CERTIFICATE_KEY_FILE)];
  try {
    return { cert: readFileSync(certFile, 'utf8'), key: readFileSync(keyFile, 'utf8') };
  } catch {
    const made = createLocalCertificate();
    // In a new folder, stopping between these writes leaves a key without a certificate, so the
    // next call makes a fresh pair.
    replaceFile(keyFile, made.key);
    replaceFile(certFile, made.cert);
    return made;
  }
}

/**
 * Writes beside the file and renames over it, so that a reader finds the old contents or the new,
 * not a half. The file is readable by its owner alone.
 */
function replaceFile(file: string, contents: string): void {
  writeFileSync(`${file}.tmp`, contents, { mode: 0o600 });
  renameSync(`${file}.tmp`, file);
}
