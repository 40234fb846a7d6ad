import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { z } from 'zod';

const MAX_OUTPUT_BYTES = 16 * 1024 * 1024;

/** One process of a Windows machine. */
export interface ProcessEntry {
  readonly pid: number;
  readonly ppid: number;
  /** Of its program; null where the system doesn't tell. */
  readonly path: string | null;
  /** Milliseconds since 1970. */
  readonly created: number | null;
}

const entrySchema = z
  .object({
    ProcessId: z.int(),
    ParentProcessId: z.int(),
    ExecutablePath: z.string().nullish(),
    Created: z.number().nullish(),
  })
  .transform(
    ({ ProcessId, ParentProcessId, ExecutablePath = null, Created = null }): ProcessEntry => ({
      pid: ProcessId,
      ppid: ParentProcessId,
      path: ExecutablePath,
      created: Created,
    }),
  );

/** What isn't ASCII leaves escaped: the console's code page can't harm it. */
const LISTING_SCRIPT = String.raw`
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false
$epoch = New-Object DateTime 1970, 1, 1, 0, 0, 0, ([DateTimeKind]::Utc)
$processes = Get-CimInstance -ClassName Win32_Process | ForEach-Object {
  $created = $null
  if ($_.CreationDate) { $created = [long]($_.CreationDate.ToUniversalTime() - $epoch).TotalMilliseconds }
  [pscustomobject]@{
    ProcessId = $_.ProcessId
    ParentProcessId = $_.ParentProcessId
    ExecutablePath = $_.ExecutablePath
    Created = $created
  }
}
$json = $processes | ConvertTo-Json -Compress
[regex]::Replace($json, '[^\x00-\x7F]', { param($match) '\u{0:x4}' -f [int][char]$match.Value })
`;

export async function listWindowsProcesses(timeoutMs: number, signal?: AbortSignal): Promise<readonly ProcessEntry[]> {
  const script = Buffer.from(LISTING_SCRIPT, 'utf16le').toString('base64');
  const { stdout } = await promisify(execFile)(
    'powershell.exe',
    ['-NoProfile', '-NonInteractive', '-EncodedCommand', script],
    { timeout: timeoutMs, maxBuffer: MAX_OUTPUT_BYTES, windowsHide: true, ...(signal && { signal }) },
  );
  const entries = parseProcessList(stdout);
  // The list always has at least the process that made it.
  if (entries.length === 0) throw new Error('The system gave no list of its processes');
  return entries;
}

export function parseProcessList(text: string): readonly ProcessEntry[] {
  let read: unknown;
  try {
    read = JSON.parse(text);
  } catch {
    return [];
  }
  // A lone process comes as a bare object.
  return [read].flat().flatMap((element) => entrySchema.safeParse(element).data ?? []);
}

/** The process and all that it has started. */
export function descendantsOf(root: number, entries: readonly ProcessEntry[]): ReadonlySet<number> {
  const found = new Set([root]);
  for (let known = 0; known < found.size; ) {
    known = found.size;
    for (const { pid, ppid } of entries) if (found.has(ppid)) found.add(pid);
  }
  return found;
}

/** The process and all that it has started, the youngest generation first. */
function treeMembers(root: number, entries: readonly ProcessEntry[]): readonly number[] {
  const createdAt = new Map(entries.map(({ pid, created }) => [pid, created]));
  const members = new Set([root]);
  for (const member of members) {
    // Numbers are used again: a process older than its supposed parent belonged to an earlier one of that number.
    const born = createdAt.get(member) ?? Number.NEGATIVE_INFINITY;
    for (const { pid, ppid, created } of entries) {
      if (ppid === member && (created === null || created >= born)) members.add(pid);
    }
  }
  return [...members].reverse();
}

const SNAPSHOT_TIMEOUT_MS = 4000;
const KILL_TIMEOUT_MS = 5000;

interface KillTreeDeps {
  /** With `withTree`, the system looks for the process's descendants itself. */
  killPid?(pid: number, withTree: boolean): Promise<unknown>;
  listProcesses?(): Promise<readonly ProcessEntry[]>;
  /** The process itself has ended already: only what it has left is killed. */
  readonly skipRoot?: boolean;
}

/** Ends a process and all that it has started, on Windows; elsewhere it gives false and does nothing. */
export async function killTree(pid: number, platform: NodeJS.Platform, deps: KillTreeDeps = {}): Promise<boolean> {
  const { killPid = taskkill, listProcesses = () => listWindowsProcesses(SNAPSHOT_TIMEOUT_MS), skipRoot } = deps;
  if (platform !== 'win32') return false;

  const entries = await listProcesses().catch(() => null);
  if (!entries) {
    if (!skipRoot) await killPid(pid, true);
    return true;
  }
  const descendants = treeMembers(pid, entries).slice(0, -1);
  const kills = Promise.allSettled(descendants.map((member) => killPid(member, false)));
  const rootKill = skipRoot ? null : killPid(pid, false);
  await Promise.allSettled([kills, rootKill]);
  await rootKill;
  return true;
}

async function taskkill(pid: number, withTree: boolean): Promise<void> {
  const args = [...(withTree ? ['/T'] : []), '/F', '/PID', String(pid)];
  await promisify(execFile)('taskkill', args, { timeout: KILL_TIMEOUT_MS, windowsHide: true });
}
