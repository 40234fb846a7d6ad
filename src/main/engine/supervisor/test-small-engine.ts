import { chmodSync, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { announcement } from '../../../../stand-ins/engine/protocol.ts';
import { ENGINE_VARIABLES } from '../engine-names.ts';
import { temporaryFolder } from '../test-engine.ts';

/** What is wrong with one start of the engine. */
export interface Faults {
  /** Ends before it has said its port, or never says it. */
  readonly port?: 'dies' | 'silent';
  readonly version?: string;
  /** Laid over the configuration that it reports. */
  readonly config?: object;
  /** What it lets itself do beside the configuration. */
  readonly permission?: object;
  /** Answers of these paths; 0 leaves the question without any. */
  readonly statuses?: Readonly<Record<string, number>>;
  /** Ignores the request to stop, and SIGTERM. */
  readonly deaf?: boolean;
  /** Skills that it doesn't take. */
  readonly refusedSkills?: readonly string[];
  /** The conversations that it says are busy. */
  readonly busy?: readonly string[];
}

export interface SmallEngine {
  readonly path: string;
  /** The processes that were started, in their order. */
  pids(): readonly number[];
  /** The requests that all of them have had, but for signs of health. */
  requests(): readonly string[];
}

/** A program that speaks just what the supervisor asks of an engine. The last faults stay for every later start. */
export function smallEngine(...faults: readonly Faults[]): SmallEngine {
  const folder = temporaryFolder();
  const path = join(folder, 'engine');
  const settings = { folder, faults, variables: ENGINE_VARIABLES, announcement: announcement('http://127.0.0.1:') };
  writeFileSync(join(folder, 'engine.cjs'), `(${runEngine})(${JSON.stringify(settings)});`);
  writeFileSync(path, `#!/bin/sh\nexec '${process.execPath}' '${join(folder, 'engine.cjs')}' "$@"\n`);
  chmodSync(path, 0o755);
  const linesOf = (name: string) => {
    const file = join(folder, name);
    // The engine may have made the file, and not written into it yet.
    return existsSync(file) ? readFileSync(file, 'utf8').split('\n').slice(0, -1) : [];
  };
  return { path, pids: () => linesOf('pids').map(Number), requests: () => linesOf('requests') };
}

interface Settings {
  readonly folder: string;
  readonly faults: readonly Faults[];
  readonly variables: typeof ENGINE_VARIABLES;
  readonly announcement: string;
}

/** Runs in the engine's process, from its own text: nothing outside of it can be used here. */
function runEngine({ folder, faults, variables, announcement: announced }: Settings): void {
  const fs = process.getBuiltinModule('node:fs');
  const http = process.getBuiltinModule('node:http');
  const starter = process.ppid;
  setInterval(() => process.ppid === starter || process.exit(), 200);

  fs.appendFileSync(`${folder}/pids`, `${process.pid}\n`);
  const starts = fs.readFileSync(`${folder}/pids`, 'utf8').trim().split('\n').length;
  const {
    port,
    version = '1.18.4',
    statuses = {},
    deaf = false,
    refusedSkills = [],
    busy = [],
    ...fault
  } = faults[Math.min(starts, faults.length) - 1] ?? {};
  if (port === 'dies') {
    console.error('No engine today');
    process.exit(1);
  }
  if (deaf) process.on('SIGTERM', () => {});

  const config = JSON.parse(fs.readFileSync(process.env[variables.config] ?? '', 'utf8'));
  const authorization = `Basic ${btoa(`opencode:${process.env[variables.password]}`)}`;
  const followers = new Set<import('node:http').ServerResponse>();

  const configIn = (directory: string) => {
    const rules = `${directory}/opencode.json`;
    const own = fs.existsSync(rules) ? JSON.parse(fs.readFileSync(rules, 'utf8')) : {};
    return {
      ...config,
      ...own,
      permission: { ...config.permission, ...fault.permission, ...own.permission },
      ...fault.config,
    };
  };
  const skillsIn = (directory: string) =>
    [...config.skills.paths, `${directory}/.opencode/skills`]
      .filter((root) => fs.existsSync(root))
      .flatMap((root) => fs.readdirSync(root).map((name) => ({ name, location: `${root}/${name}/SKILL.md` })))
      .filter(({ name, location }) => fs.existsSync(location) && !refusedSkills.includes(name));

  const handle = async (request: import('node:http').IncomingMessage, response: import('node:http').ServerResponse) => {
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://engine');
    const directory = searchParams.get('directory') ?? '';
    if (pathname !== '/global/health') fs.appendFileSync(`${folder}/requests`, `${request.method} ${pathname}\n`);
    const status = request.headers.authorization === authorization ? (statuses[pathname] ?? 200) : 401;
    if (status === 0 || (deaf && pathname === '/instance/dispose')) return;
    const answer = (body: unknown) => void response.writeHead(status).end(JSON.stringify(body));
    if (status !== 200) return answer(null);
    if (pathname === '/global/health') return answer({ healthy: true, version });
    if (pathname === '/config') return answer(configIn(directory));
    if (pathname === '/skill') return answer(skillsIn(directory));
    if (pathname === '/session/status') return answer(Object.fromEntries(busy.map((id) => [id, { type: 'busy' }])));
    if (pathname === '/global/event') {
      response.writeHead(200, { 'content-type': 'text/event-stream' }).flushHeaders();
      followers.add(response);
      return;
    }
    if (pathname === '/fall-silent') {
      for (const follower of followers) follower.end();
      followers.clear();
    }
    if (pathname === '/tell') {
      let event = '';
      for await (const piece of request) event += piece;
      for (const follower of followers) follower.write(`data: ${JSON.stringify({ payload: JSON.parse(event) })}\n\n`);
    }
    answer(true);
  };
  const server = http.createServer((request, response) => void handle(request, response));
  server.listen(0, '127.0.0.1', () => {
    const address = server.address();
    if (port !== 'silent' && typeof address === 'object') console.log(`${announced}${address?.port}`);
  });
}
