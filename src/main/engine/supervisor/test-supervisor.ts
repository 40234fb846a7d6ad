/*
 * Sets up a real supervisor around the scripted small engine, with short waits and made-up server
 * answers, and gives tests the means to steer and observe it. `supervise` collects log lines and
 * state changes while the test runs, and disposes of the supervisor at its end. `tell` sends an
 * event through the engine and back, so it needs an engine that is already running. `skillShelf`
 * plays the server's side of the skills, and its texts can be changed between two looks.
 */
import { onTestFinished } from 'vitest';
import { skillBundleContentHash } from '../../../contract/skill-bundle.ts';
import { createTestLog } from '../../server/test-log.ts';
import { readLockFile } from '../process/engine-lock.ts';
import { temporaryFolder } from '../test-engine.ts';
import { engineDirectories } from '../workspace/engine-directories.ts';
import { createOpencodeSupervisor, type OpencodeSupervisor, type SupervisorOptions } from './opencode-supervisor.ts';
import { type SmallEngine, smallEngine } from './test-small-engine.ts';

/** The endpoint's secrets, to be looked for where they must not be. */
export const SECRETS = ['token-secret', 'gateway-secret', 'hub-secret', 'tools-secret'] as const;
/**
 * Taken by position, so the order in `SECRETS` decides which secret belongs to which service.
 */
const [secret, mcpSecret, hubSecret, browserSecret] = SECRETS;
const at = (path: string) => `http://127.0.0.1:1${path}`;
const ENDPOINT = {
  url: at('/token'),
  mcpUrl: at('/mcp'),
  hubUrl: at('/hub'),
  browserUrl: at('/browser'),
  artifactUrl: at('/artifact'),
  libraryUrl: at('/library'),
  kernelUrl: at('/kernel'),
  tasksUrl: at('/tasks'),
  contextUrl: at('/context'),
  skillsUrl: at('/skills'),
  secret,
  mcpSecret,
  hubSecret,
  browserSecret,
  // Nothing was opened for this endpoint, so there is nothing to close.
  close: async () => {},
};

/** The server's catalogue, for a test to change. */
export const catalogOf = (...models: readonly object[]) => ({
  outcome: 'response' as const,
  status: 200,
  body: { models: models.map((model) => ({ id: 'swift', name: 'Быстрая', ...model })) },
});

/** A supervisor of a small engine, in a folder of its own, until the test is over. Waits are short. */
export function supervise(engine: SmallEngine = smallEngine(), options: Partial<SupervisorOptions> = {}) {
  const { logger, lines: log } = createTestLog();
  const { directories = engineDirectories(temporaryFolder()) } = options;
  // The order of the spreads matters. `options` replaces whole defaults, so a test that passes
  // `restartLimits` must give all of them. `timings` comes after it and is merged field by field:
  // passing only `shutdownGraceMs: 50` keeps the readiness interval of 10 ms.
  const supervisor = createOpencodeSupervisor({
    directories,
    binary: { path: engine.path, overrideActive: false, ripgrepDir: '/usr/bin' },
    home: '/home/anna',
    platform: process.platform,
    serverOrigin: 'https://orvanta.example',
    tokenEndpoint: async () => ENDPOINT,
    readCatalog: async () => catalogOf({}),
    readConnectorLimits: async () => ({ outcome: 'unreachable' }),
    restartLimits: { maxAttempts: 4, windowMs: 60_000, baseDelayMs: 5, maxDelayMs: 20 },
    logger,
    ...options,
    timings: { readinessIntervalMs: 10, shutdownGraceMs: 300, disposeTimeoutMs: 100, ...options.timings },
  });
  // Holds one string for each change since the subscription, with the reason only where there is
  // one: status `fatal`, generation 2 and reason `x` give `fatal 2 x`.
  const states: string[] = [];
  supervisor.onStateChange(({ status, generation, reason }) => {
    states.push([status, generation, ...(reason === null ? [] : [reason])].join(' '));
  });
  onTestFinished(() => supervisor.dispose());
  return { supervisor, directories, log, states, engine, recordedPid: () => readLockFile(directories.lockFile)?.pid };
}

/** Lets the engine say something, and waits until it is heard. */
export async function tell(supervisor: OpencodeSupervisor, type: string, properties: object): Promise<void> {
  // Listens before the request is sent, because the event can arrive ahead of the request's own
  // answer. Only the type is compared, so another event of the same type would also end the wait.
  const heard = new Promise<void>((resolve) => {
    const stop = supervisor.onEvent((event) => {
      if (event.type !== type) return;
      stop();
      resolve();
    });
  });
  await supervisor.client().request({ method: 'POST', path: '/tell', body: { type, properties } });
  await heard;
}

/**
 * Signal 0 delivers nothing and only checks that the process can be signalled; `process.kill`
 * throws when it is gone.
 */
export function lives(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

/** Skills that the server offers, for a test to change. */
export function skillShelf(...names: readonly string[]) {
  // Read anew at each call: after `texts.set(name, 'other')` the next listing carries a different
  // hash, and a deleted name is no longer offered.
  const texts = new Map(names.map((name) => [name, 'Первая версия']));
  const bundleOf = async (name: string) => {
    const skillMd = `---\nname: ${name}\ndescription: Навык\n---\n${texts.get(name)}\n`;
    const content = { skillMd, references: [] };
    return { name, description: 'Навык', content_hash: await skillBundleContentHash(content), ...content };
  };
  const source = {
    listOffered: () =>
      Promise.all(
        Array.from(texts.keys(), async (name) => ({ name, contentHash: (await bundleOf(name)).content_hash })),
      ),
    fetchBundle: (name: string) => bundleOf(name),
  };
  return { texts, source };
}
