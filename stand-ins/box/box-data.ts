/*
 * Keeps a box's state as files in one folder: its data and the printed accounts as JSON, the
 * certificate and its key as PEM. Opening reads both JSON files and makes them anew if either
 * gives nothing. From then on the data lives in memory, where a change replaces it at once and
 * queues a write to the disk. All writes go through a temporary file and a rename.
 */
import { randomBytes } from 'node:crypto';
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { bugReportRecordSchema } from '../../src/contract/bug-reports.ts';
import type { Certificate } from '../local-server.ts';
import { createLocalCertificate } from './local-certificate.ts';
import { hashPassword, newPassword } from './password.ts';

const BOX_FILE = 'box.json';
/** Kept readable on purpose: these are the accounts that the terminal prints at each start. */
const PRINTED_ACCOUNTS_FILE = 'printed-accounts.json';

const CERTIFICATE_FILE = 'certificate.pem';
const CERTIFICATE_KEY_FILE = 'certificate-key.pem';

const roleSchema = z.enum(['member', 'admin']);

const userSchema = z.object({
  id: z.string(),
  email: z.string(),
  name: z.string(),
  role: roleSchema,
  passwordHash: z.string(),
});
export type User = z.infer<typeof userSchema>;

/**
 * Parsing drops members that aren't named here, so they are gone from the file after the next
 * write. The default lets a file without bug reports still be read.
 */
const boxDataSchema = z.object({
  /** Tells this box from another program that took its port. */
  id: z.string(),
  /** Kept, since sign-ins are bound to an address. */
  port: z.int(),
  users: z.array(userSchema),
  sessions: z.array(z.object({ tokenHash: z.string(), userId: z.string() })),
  bugReports: z.array(bugReportRecordSchema).default([]),
});
type BoxData = z.infer<typeof boxDataSchema>;

const printedAccountsSchema = z.array(z.object({ email: z.string(), password: z.string(), role: roleSchema }));
export type PrintedAccount = z.infer<typeof printedAccountsSchema>[number];

export interface BoxFolder {
  readonly accounts: readonly PrintedAccount[];
  data(): BoxData;
  /** Done when the change is on the disk. */
  change(next: (data: BoxData) => BoxData): Promise<void>;
  /** Keeps bytes in a file of their own, beside the data. */
  keep(name: string, bytes: Uint8Array): Promise<void>;
  /** Stays the same over restarts; whoever is to trust it finds it in "certificate.pem". */
  certificate(): Promise<Certificate>;
}

const FIRST_PEOPLE = [
  { email: 'anna@orvanta.test', name: 'Анна Соколова', role: 'member' },
  { email: 'admin@orvanta.test', name: 'Павел Лебедев', role: 'admin' },
] as const;

export async function openBoxFolder(folder: string): Promise<BoxFolder> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const boxFile = join(folder, BOX_FILE);
  const accountsFile = join(folder, PRINTED_ACCOUNTS_FILE);
  let data = await readJson(boxFile, boxDataSchema);
  let accounts = await readJson(accountsFile, printedAccountsSchema);
  // The printed passwords have to match the stored hashes, so the two files are made together,
  // even when only one of them is missing.
  if (!data || !accounts) {
    accounts = FIRST_PEOPLE.map(({ email, role }) => ({ email, password: newPassword(), role }));
    const passwords = accounts.map(({ password }) => password);
    data = {
      id: randomBytes(9).toString('base64url'),
      port: 0,
      users: await Promise.all(
        FIRST_PEOPLE.map(async (person, index) => ({
          id: randomBytes(9).toString('base64url'),
          ...person,
          passwordHash: await hashPassword(passwords[index]!),
        })),
      ),
      sessions: [],
      bugReports: [],
    };
    // The data is written last: if the start breaks off in between, the next one finds no data and
    // makes both again.
    await writeJson(accountsFile, accounts);
    await writeJson(boxFile, data);
  }

  let current = data;
  let written = Promise.resolve();
  return {
    accounts,
    data: () => current,
    // The new data counts at once, so data() shows it before the write is done; the promise tells
    // when it is on the disk.
    change(next) {
      current = next(current);
      // Writes follow one another, because they share one temporary file. The catch keeps an
      // earlier failure from blocking later writes, while the caller of the failed one still gets
      // its error. Each write takes the data of the moment it runs: after two changes in a row,
      // the first write already holds both.
      written = written.catch(() => {}).then(() => writeJson(boxFile, current));
      return written;
    },
    keep: (name, bytes) => replaceFile(join(folder, name), bytes),
    certificate: () => readCertificate(folder),
  };
}

async function readCertificate(folder: string): Promise<Certificate> {
  const [certFile, keyFile] = [join(folder, CERTIFICATE_FILE), join(folder, CERTIFICATE_KEY_FILE)];
  try {
    // If either file can't be read, a new pair replaces both, since a key fits only its own
    // certificate.
    return { cert: await readFile(certFile, 'utf8'), key: await readFile(keyFile, 'utf8') };
  } catch {
    const made = createLocalCertificate();
    await replaceFile(keyFile, made.key);
    await replaceFile(certFile, made.cert);
    return made;
  }
}

async function readJson<Schema extends z.ZodType>(file: string, schema: Schema): Promise<z.infer<Schema> | null> {
  let text: string;
  try {
    text = await readFile(file, 'utf8');
  } catch {
    return null;
  }
  try {
    return schema.parse(JSON.parse(text));
  } catch (error) {
    // Moved away under a name with the time, so that the file made in its place doesn't overwrite
    // it.
    const aside = `${file}.damaged-${Date.now()}`;
    console.error(`${file} can't be read and is kept as ${aside}:`, error);
    await rename(file, aside);
    return null;
  }
}

const writeJson = (file: string, value: unknown) => replaceFile(file, JSON.stringify(value, null, 2));

/**
 * The rename puts the finished file in place, so a write that breaks off leaves the old contents
 * under the real name. Only the owner may read the result.
 */
async function replaceFile(file: string, contents: string | Uint8Array): Promise<void> {
  await writeFile(`${file}.tmp`, contents, { mode: 0o600 });
  await rename(`${file}.tmp`, file);
}
