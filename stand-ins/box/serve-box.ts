import { setTimeout as pause } from 'node:timers/promises';
import type { LocalServer } from '../local-server.ts';
import { type BoxFolder, openBoxFolder, type PrintedAccount } from './box-data.ts';
import { HEALTH_PATH, startBoxServer } from './box-server.ts';

const TAKEN_PORT_RETRY_MS = 300;
/** A box that is just ending still holds its port but answers no more. */
const TRIES_BEFORE_ANOTHER_PORT = 3;
const HEALTH_TIMEOUT_MS = 1000;

export interface ServeBoxOptions {
  readonly data: string;
  /** Without one, the box keeps the port it had. */
  readonly port?: number;
  /** Told where the box answers, also when another process serves it. */
  onAddress(address: string, accounts: readonly PrintedAccount[]): void;
}

/** While another box of this folder answers, this one stands by, and takes over when the other ends. */
export async function serveBox({ data, port, onAddress }: ServeBoxOptions): Promise<LocalServer> {
  let told = '';
  const tell = (folder: BoxFolder, address: string) => {
    if (address !== told) onAddress(address, folder.accounts);
    told = address;
  };
  for (let unanswered = 0; ; await pause(TAKEN_PORT_RETRY_MS)) {
    const folder = await openBoxFolder(data);
    const wanted = port ?? folder.data().port;
    if (wanted !== 0 && (await isBoxOf(folder, wanted))) {
      tell(folder, `http://127.0.0.1:${wanted}`);
      unanswered = 0;
      continue;
    }
    const server = await startUnlessTaken(folder, wanted);
    if (server) {
      if (server.port !== wanted) await folder.change((data) => ({ ...data, port: server.port }));
      tell(folder, server.origin);
      return server;
    }
    if (++unanswered < TRIES_BEFORE_ANOTHER_PORT) continue;
    if (port !== undefined) throw new Error(`Port ${port} is taken by another program.`);
    await folder.change((data) => ({ ...data, port: 0 }));
  }
}

async function startUnlessTaken(folder: BoxFolder, port: number): Promise<LocalServer | null> {
  try {
    return await startBoxServer(folder, port);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') return null;
    throw error;
  }
}

async function isBoxOf(folder: BoxFolder, port: number): Promise<boolean> {
  try {
    const answer = await fetch(`http://127.0.0.1:${port}${HEALTH_PATH}`, {
      signal: AbortSignal.timeout(HEALTH_TIMEOUT_MS),
    });
    return ((await answer.json()) as { box?: unknown }).box === folder.data().id;
  } catch {
    return false;
  }
}
