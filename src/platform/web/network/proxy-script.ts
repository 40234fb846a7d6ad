import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import type { Log } from '../../log.ts';
import type { Names } from './names.ts';
import { remembered } from './remembered.ts';
import { type FindProxy, runProxyScript } from './run-proxy-script.ts';
import type { Way } from './way.ts';

const RENEWED_AFTER_MS = 60_000;
const LOADING_LIMIT_MS = 5_000;
/** Of names that the script asks for: it may well want those that this machine's name servers don't know. */
const NAME_LIMIT_MS = 1_000;

interface ProxyScriptNeeds {
  readonly names: Names;
  readonly log: Log;
}

/** Asks the script at an address of the system's settings for the ways to another address: straight when it fails. */
export function createProxyScript({ names, log }: ProxyScriptNeeds) {
  let current: { readonly source: string; readonly find: () => Promise<FindProxy> } | null = null;
  let running: { readonly script: string; readonly find: FindProxy } | null = null;

  const addressesOf = (name: string) => names.addressesOf(name, NAME_LIMIT_MS);
  const start = async (source: string): Promise<FindProxy> => {
    const script = await load(source);
    if (running?.script !== script) running = { script, find: await runProxyScript(script, addressesOf) };
    const { find } = running;
    const answers = new Map<string, Promise<string>>();
    return (address) => {
      const answer = answers.get(address) ?? find(address);
      answers.set(address, answer);
      return answer;
    };
  };

  return async (source: string, address: URL): Promise<readonly Way[]> => {
    if (current?.source !== source) current = { source, find: remembered(() => start(source), RENEWED_AFTER_MS) };
    try {
      const find = await current.find();
      // Paths of other people's pages are none of a script's business, and few hosts are asked for often.
      return waysOf(await find(`${address.origin}/`));
    } catch (error) {
      log('The script that names proxies failed', { error: error instanceof Error ? error.name : 'unknown' });
      return [null];
    }
  };
}

async function load(source: string): Promise<string> {
  if (source.startsWith('file:')) return readFile(fileURLToPath(source), 'utf8');
  const answer = await fetch(source, { signal: AbortSignal.timeout(LOADING_LIMIT_MS) });
  if (!answer.ok) throw new Error(`The script's server answered ${answer.status}`);
  return answer.text();
}

const SCHEMES: Readonly<Record<string, string>> = {
  PROXY: 'http',
  HTTP: 'http',
  HTTPS: 'https',
  SOCKS: 'socks5',
  SOCKS5: 'socks5',
};

/** Of an answer such as "PROXY proxy.office:3128; DIRECT". */
function waysOf(answer: string): readonly Way[] {
  const ways = answer.split(';').flatMap((entry): Way[] => {
    const [kind = '', host = ''] = entry.trim().split(/\s+/);
    if (kind.toUpperCase() === 'DIRECT') return [null];
    const address = `${SCHEMES[kind.toUpperCase()]}://${host}`;
    return SCHEMES[kind.toUpperCase()] && URL.canParse(address) ? [new URL(address)] : [];
  });
  return ways.length > 0 ? ways : [null];
}
