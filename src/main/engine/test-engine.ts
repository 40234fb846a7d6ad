import { chmodSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { build } from 'vite';
import { onTestFinished } from 'vitest';
import { askBox } from '../server/box-fetch.ts';
import { boxSkillsReader } from '../server/skills/box-skills-reader.ts';
import { startTestBox, type TestBox } from '../server/test-box.ts';
import { createTestLog } from '../server/test-log.ts';
import { startTokenEndpoint, type TokenEndpointDeps } from '../tools/endpoint/start-token-endpoint.ts';
import { createOpencodeSupervisor, type SupervisorOptions } from './supervisor/opencode-supervisor.ts';
import { engineDirectories } from './workspace/engine-directories.ts';
import { resolveEngineBinary } from './workspace/engine-executable.ts';
import { pluginPackageRoot, stagePluginBundle } from './workspace/plugin-bundle.ts';

let launcher: Promise<string> | null = null;
let pluginBundle: string | null = null;

/** The practice engine, built from its sources: the path of a program that starts it. */
function testEngine(): Promise<string> {
  launcher ??= buildEngine();
  return launcher;
}

async function buildEngine(): Promise<string> {
  const folder = temporaryFolder();
  await build({
    configFile: false,
    logLevel: 'error',
    build: { ssr: resolve('stand-ins/engine/main.ts'), outDir: folder, rolldownOptions: { output: { format: 'es' } } },
    ssr: { noExternal: true },
  });
  const path = join(folder, 'engine');
  writeFileSync(join(folder, 'package.json'), '{"type":"module"}');
  writeFileSync(path, `#!/bin/sh\nexec '${process.execPath}' '${join(folder, 'main.js')}' "$@"\n`);
  chmodSync(path, 0o755);
  return path;
}

/** What a device settles for the engine of every account, with the practice engine for its program. */
export async function testEngineStart() {
  pluginBundle ??= stageBundle();
  return {
    binary: resolveEngineBinary({ packaged: false, resourcesPath: 'resources', overridePath: await testEngine() }),
    home: temporaryFolder(),
    platform: process.platform,
    pluginBundlePath: pluginBundle,
  } satisfies Partial<SupervisorOptions>;
}

function stageBundle(): string {
  const folder = temporaryFolder();
  stagePluginBundle(folder, pluginPackageRoot(import.meta.url));
  return folder;
}

interface TestEngineOptions extends Partial<SupervisorOptions> {
  /** A practice server of the test's own; otherwise there is one with examples in it. */
  readonly server?: TestBox;
  /** Routes by which the engine reaches the application. */
  readonly routes?: Partial<TokenEndpointDeps>;
}

/**
 * A supervisor of the practice engine for somebody who is signed in to the practice server, until the test is over. The
 * engine starts when it is asked for.
 */
export async function startTestEngine({ server, routes, ...options }: TestEngineOptions = {}) {
  const { box, signIn } = server ?? (await startTestBox({ examples: true }));
  const access = await signIn();
  const { origin } = access.address;
  const { logger, lines: log } = createTestLog();
  const endpoint = await startTokenEndpoint({
    getToken: access.getToken,
    gatewayUrl: new URL('/v1/mcp', origin).href,
    log: logger,
    ...routes,
  });
  const directories = engineDirectories(temporaryFolder());
  const supervisor = createOpencodeSupervisor({
    ...(await testEngineStart()),
    directories,
    serverOrigin: origin,
    tokenEndpoint: async () => endpoint,
    readCatalog: () => askBox(access, { path: '/v1/models' }),
    readConnectorLimits: () => askBox(access, { path: '/v1/connectors' }),
    skillSource: boxSkillsReader(access, logger),
    logger,
    ...options,
  });
  onTestFinished(async () => {
    await supervisor.dispose();
    await endpoint.close();
  });
  return { supervisor, directories: options.directories ?? directories, endpoint, box, access, log };
}

export function temporaryFolder(): string {
  return mkdtempSync(join(tmpdir(), 'orvanta-test-'));
}
