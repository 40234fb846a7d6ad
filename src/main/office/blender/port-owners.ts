import { windowsTool } from '../windows/windows-tool.ts';

/** A process that listens on a port of this computer. */
export interface PortOwner {
  readonly pid: number;
  /** Whether it takes connections from the network, too. */
  readonly exposed: boolean;
  /** Its program's file name; null: not known. */
  readonly image: string | null;
}

/** Tells which program a call over a port would reach. */
export interface BlenderOwners {
  listeners(port: number): Promise<readonly PortOwner[]>;
  blenderWindows(): Promise<number>;
}

const ANY_PLACE = '0.0.0.0';

export function windowsPortOwners(netstat = windowsTool('netstat'), tasklist = windowsTool('tasklist')): BlenderOwners {
  /** A process's line begins with its file name in quotes; where there is none, a sentence comes in the system's language. */
  async function imagesOf(filter: string): Promise<readonly string[]> {
    const list = await tasklist(['/FI', filter, '/FO', 'CSV', '/NH']);
    return Array.from(list.matchAll(/^"([^"]+)"/gm), ([, image]) => image!);
  }

  return {
    async listeners(port) {
      const exposedByPid = new Map<number, boolean>();
      for (const line of (await netstat(['-ano', '-p', 'TCP'])).split('\n')) {
        const columns = line.trim().split(/\s+/);
        const [protocol, local, foreign] = columns;
        // The state has another name in each language; nobody at the other end says the same.
        if (columns.length < 5 || protocol !== 'TCP' || foreign !== `${ANY_PLACE}:0`) continue;
        if (local !== `127.0.0.1:${port}` && local !== `${ANY_PLACE}:${port}`) continue;
        const pid = Number(columns.at(-1));
        exposedByPid.set(pid, exposedByPid.get(pid) || local.startsWith(ANY_PLACE));
      }
      const owners = Array.from(exposedByPid, async ([pid, exposed]) => {
        const [image = null] = await imagesOf(`PID eq ${pid}`);
        return { pid, exposed, image };
      });
      return Promise.all(owners);
    },
    blenderWindows: async () => (await imagesOf('IMAGENAME eq blender.exe')).length,
  };
}
