// Whose certificates hold on this computer. Node has a list of its own, and takes more authorities only as it starts.
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Where distributions of Linux keep their list. */
export const SYSTEM_LISTS = [
  '/etc/ssl/certs/ca-certificates.crt',
  '/etc/pki/tls/certs/ca-bundle.crt',
  '/etc/pki/ca-trust/extracted/pem/tls-ca-bundle.pem',
  '/etc/ssl/ca-bundle.pem',
  '/etc/ssl/cert.pem',
];

/** The file to name in NODE_EXTRA_CA_CERTS: the system's list, with the authorities that the variable names already. */
export function authoritiesFile(env = process.env) {
  const own = env.NODE_EXTRA_CA_CERTS && resolve(env.NODE_EXTRA_CA_CERTS);
  if (process.platform !== 'linux') return own;
  // Other programs, too, are told by this variable that the list lies elsewhere.
  const lists = env.SSL_CERT_FILE ? [resolve(env.SSL_CERT_FILE), ...SYSTEM_LISTS] : SYSTEM_LISTS;
  const system = lists.find((path) => existsSync(path));
  // Only the program's own data is closed to the agent, who could otherwise add an authority.
  const data = env.ORVANTA_DATA_DIR || join(env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'Orvanta');
  const joined = resolve(data, 'authorities.pem');
  if (!own || !system || own === system || own === joined) return own || system;
  if (!existsSync(own)) {
    console.error(`NODE_EXTRA_CA_CERTS names a file that isn't there: ${own}`);
    return system;
  }
  try {
    joinFiles([own, system], joined);
    return joined;
  } catch (error) {
    console.error(`The system's list of authorities doesn't count beside ${own}: ${error}`);
    return own;
  }
}

/** @param {string[]} files @param {string} joined */
function joinFiles(files, joined) {
  const text = files.map((file) => readFileSync(file, 'utf8')).join('\n');
  mkdirSync(dirname(joined), { recursive: true, mode: 0o700 });
  const beside = `${joined}.${process.pid}`;
  writeFileSync(beside, text, { mode: 0o600 });
  renameSync(beside, joined);
}

// A build for people asks it from a shell.
if (process.argv[1] === fileURLToPath(import.meta.url)) console.log(authoritiesFile() ?? '');
