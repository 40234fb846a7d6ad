import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Certificate } from '../local-server.ts';
import { firstAccounts, type PrintedAccount, printedAccounts } from './accounts/first-accounts.ts';
import { MIGRATIONS } from './migrations.ts';
import { type Blobs, createBlobs } from './storage/blobs.ts';
import { type BoxDatabase, openBoxDatabase } from './storage/box-database.ts';
import { keptCertificate } from './storage/kept-certificate.ts';
import { newIdentifier } from './storage/new-identifier.ts';
import { createSecrets, type Secrets } from './storage/sealed-texts.ts';

export interface BoxFolder {
  /** Tells this box from another program that took its port. */
  readonly id: string;
  /** One of each role, for trying out: a member, an administrator, an owner, and with examples a group's manager. */
  accounts(): readonly PrintedAccount[];
  readonly database: BoxDatabase;
  readonly blobs: Blobs;
  readonly secrets: Secrets;
  /** Kept, since sign-ins are bound to an address; 0 before there was one. */
  port(): number;
  keepPort(port: number): void;
  /** Stays the same over restarts; whoever is to trust it finds it in "certificate.pem". */
  certificate(): Certificate;
}

export async function openBoxFolder(folder: string, withExamples: boolean): Promise<BoxFolder> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const database = openBoxDatabase(join(folder, 'box.db'), MIGRATIONS);
  const note = (name: string, value: string) => database.run('INSERT OR REPLACE INTO box VALUES (?, ?)', name, value);
  const noted = (name: string) =>
    database.first<{ value: string }>('SELECT value FROM box WHERE name = ?', name)?.value;
  database.run('INSERT OR IGNORE INTO box VALUES (?, ?)', 'id', newIdentifier());

  const passwords = join(folder, 'printed-accounts.json');
  await firstAccounts(database, passwords, withExamples);
  return {
    id: noted('id')!,
    accounts: () => printedAccounts(database, passwords),
    database,
    blobs: createBlobs(join(folder, 'files')),
    secrets: createSecrets(join(folder, 'secrets.key')),
    port: () => Number(noted('port') ?? 0),
    keepPort: (port) => void note('port', String(port)),
    certificate: () => keptCertificate(folder),
  };
}
