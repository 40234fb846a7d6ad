/*
 * Exercises the agent's tools from the call down to the socket, with the real link, approvals and
 * registry; the clock, the port's owners and the app's switch are replaced. `openTools` wires them
 * for any port and `openBlender` points them at a running test Blender. What matters most is what
 * was not sent, so the tests count scripts and connections as well as reading answers.
 */
import { createServer } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { HUB_POLICY } from '../../../contract/document-driver.ts';
import { createDocumentRegistry } from '../hub/document-registry.ts';
import { createBlenderLink } from './blender-link.ts';
import { type BlenderRequest, blenderSocket } from './blender-socket.ts';
import { blenderToolset } from './blender-tools.ts';
import type { PortOwner } from './port-owners.ts';
import { createScriptApprovals } from './script-approvals.ts';
import { startTestBlender } from './test-blender/test-blender.ts';

interface Place {
  readonly port: number;
  readonly listeners?: () => Promise<readonly PortOwner[]>;
}

/** The agent's tools as they reach what listens on a port. */
function openTools({ port, listeners = async () => [] }: Place) {
  // Approvals read this clock, so `wait` can let them expire without any real delay.
  let now = 0;
  const approvals = createScriptApprovals(() => now);
  // The spy passes calls on to the real socket and keeps the requests for `scriptsSent` and the
  // timeout test.
  const send = vi.fn(blenderSocket(port));
  const app = {
    enabled: vi.fn(() => true),
    status: async () => ({ state: 'connected' as const, enabled: true, message: 'Blender подключён.', verified: true }),
  };
  const link = createBlenderLink({ send, owners: { listeners, blenderWindows: async () => 1 }, port });
  const toolset = blenderToolset({ link, app, approvals });
  const registry = createDocumentRegistry(HUB_POLICY);
  return {
    approvals,
    app,
    send,
    offered: () => toolset.offered(registry).map(({ name }) => name),
    wait(ms: number) {
      now += ms;
    },
    // Gives back a picture as it is, a refusal as its text "code: message", and a successful
    // answer parsed from JSON.
    async call(name: string, args = {}, signal = new AbortController().signal) {
      const { content, isError = false } = await toolset.answer(name, args, { registry, signal });
      const [item] = content;
      if (item?.type !== 'text') return item;
      return isError ? item.text : JSON.parse(item.text);
    },
    // Scripts are told from the link's own question and from the looks by `strictJson`, which is
    // false for scripts alone.
    scriptsSent: () => send.mock.calls.filter(([{ strictJson }]: [BlenderRequest]) => !strictJson).length,
  };
}

async function openBlender() {
  const blender = await startTestBlender();
  return { ...blender, ...openTools({ port: blender.port, listeners: async () => [blender.owner] }) };
}

const SCRIPT = 'import bpy\nprint("готово")\nresult = {"made": bpy.new_object("Куб").name}';
const NOT_APPROVED = expect.stringMatching(/^blender_script_not_approved: /);

test('a script runs once after its approval, in the very text that was approved, and soon', async () => {
  const { call, approvals, wait, scriptsSent } = await openBlender();
  const run = (code: string) => call('blender_run_python', { code });
  expect(await run(SCRIPT)).toEqual(NOT_APPROVED);

  approvals.grant(SCRIPT);
  // One space at the end makes it another text, and the failed attempt leaves the approval of the
  // first one unspent.
  expect(await run(`${SCRIPT} `)).toEqual(NOT_APPROVED);
  expect(scriptsSent()).toBe(0);
  expect(await run(SCRIPT)).toEqual({ result: '{"made":"Куб"}', stdout: 'готово\n' });
  // The run before used the approval up.
  expect(await run(SCRIPT)).toEqual(NOT_APPROVED);

  approvals.grant(SCRIPT);
  // Ten minutes later the approval has lapsed.
  wait(600_000);
  expect(await run(SCRIPT)).toEqual(NOT_APPROVED);
  approvals.grant(SCRIPT);
  approvals.revoke(SCRIPT);
  expect(await run(SCRIPT)).toEqual(NOT_APPROVED);
  // Of all the attempts above, a single one reached Blender.
  expect(scriptsSent()).toBe(1);
  expect(await call('blender_scene')).toMatchObject({ total: 1, objects: [{ name: 'Куб' }] });
});

test('what a script says is cut between characters, and its fault is told with what it had said', async () => {
  const { call, approvals } = await openBlender();
  const run = (code: string) => {
    approvals.grant(code);
    return call('blender_run_python', { code });
  };
  // Each emoji takes two UTF-16 units, so "a" and 9,999 of them make 19,999. One more unit would
  // reach the limit of 20,000 but split a pair. The script leaves no `result`, which reads as {}.
  expect(await run('print("a" + "😀" * 20000)')).toEqual({
    ...{ result: '{}', clipped: true },
    stdout: `a${'😀'.repeat(9999)}`,
  });
  // The fault comes first and the printed text follows on a line of its own.
  expect(await run('print("до")\n1 / 0')).toMatch(/^blender_failed: .*ZeroDivisionError.*\nдо/s);
  // Scripts are sent without `strictJson`, so NaN arrives in the reply and it is the parser on
  // this side that rejects it.
  expect(await run('result = float("nan")')).toMatch(/^blender_failed: .* cannot read, often NaN/);
  // The letters alone fill the limit of 4,000,000 bytes, and the JSON around them goes over it.
  expect(await run('result = "a" * 4000000')).toMatch(/^blender_reply_too_large: .*the code has already run/);
  expect(await run('print(1)\u202E')).toMatch(/^blender_script_hidden_characters: /);
  expect(await call('blender_run_python', { code: '' })).toMatch(/^invalid_arguments: code must be/);
  expect(await call('blender_scene', { limit: 501 })).toMatch(/^invalid_arguments: offset must be/);
});

test('the window comes as a picture', async () => {
  const { call, run } = await openBlender();
  expect(await call('blender_screenshot')).toMatchObject({ type: 'image', mimeType: 'image/png' });
  // The same Blender loses its window between the two calls.
  await run('import bpy\nbpy.app.background = True');
  expect(await call('blender_screenshot')).toMatch(/^blender_no_window: /);
});

// Each entry changes one field of a proper owner, so a single reason is left to refuse it. Null
// makes the lookup itself fail, and two entries stand for two listeners.
test.each<[string, readonly Partial<PortOwner>[] | null]>([
  ['blender_port_taken', [{ image: 'notepad.exe' }]],
  ['blender_port_taken', [{ image: null }]],
  ['blender_port_taken', [{ exposed: true }]],
  ['blender_port_taken', null],
  ['blender_several_windows', [{}, { pid: 2 }]],
  ['blender_not_connected', []],
])('%s: no byte goes to a port that is held by %j', async (code, found) => {
  // Called once per connection, so it notices a client that connects without writing anything.
  const connected = vi.fn();
  const server = createServer(connected);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  const address = server.address();
  const port = typeof address === 'object' && address ? address.port : 0;
  const owner: PortOwner = { pid: 1, exposed: false, image: 'Blender.exe' };
  const { call, approvals } = openTools({
    port,
    listeners: async () => {
      if (!found) throw new Error('netstat is missing');
      return found.map((one) => ({ ...owner, ...one }));
    },
  });
  approvals.grant(SCRIPT);
  // The approval is granted first, so a refusal can only come from the check of the port.
  expect(await call('blender_run_python', { code: SCRIPT })).toMatch(`${code}: `);
  expect(connected).not.toHaveBeenCalled();
  // Nobody is asked again about a script that wasn't sent.
  expect([approvals.isKept(SCRIPT), approvals.take(SCRIPT), approvals.isKept(SCRIPT)]).toEqual([true, true, false]);
});

// Nobody listens here, so `check` says "absent" and the script isn't reached. A stopped call
// leaves the approval unkept, an ordinary one keeps it, and a new grant after the old one has
// lapsed clears the mark.
test('a script that Blender could not take is asked about again after a stop, and once its approval is over', async () => {
  const { call, approvals, wait } = openTools({ port: 1 });
  approvals.grant(SCRIPT);
  await call('blender_run_python', { code: SCRIPT }, AbortSignal.abort());
  expect(approvals.isKept(SCRIPT)).toBe(false);
  await call('blender_run_python', { code: SCRIPT });
  expect(approvals.isKept(SCRIPT)).toBe(true);
  wait(600_000);
  approvals.grant(SCRIPT);
  expect(approvals.isKept(SCRIPT)).toBe(false);
});

test('a Blender without the add-on, or another than the one that holds the port, gets no script', async () => {
  const blender = await startTestBlender();
  const { call, approvals, scriptsSent } = openTools({
    port: blender.port,
    // The process that answers names its own pid, which is one less than the pid listed for the
    // port, so the link calls it foreign. It was asked who it is, but no script followed.
    listeners: async () => [{ ...blender.owner, pid: blender.owner.pid + 1 }],
  });
  approvals.grant(SCRIPT);
  expect(await call('blender_run_python', { code: SCRIPT })).toMatch(/^blender_port_taken: /);
  expect(scriptsSent()).toBe(0);
});

test('switched off, or given up by the engine while it was checked, a script stays unsent', async () => {
  const { call, approvals, app, offered, scriptsSent } = await openBlender();
  approvals.grant(SCRIPT);
  // The stop is looked at before the approval is taken, so the grant above is still there for the
  // next call.
  expect(await call('blender_run_python', { code: SCRIPT }, AbortSignal.abort())).toMatch(/Nothing was sent/);
  // The first look at the switch passes and those after it fail, as if the person turned it off
  // during the check.
  app.enabled.mockReturnValueOnce(true).mockReturnValue(false);
  expect(await call('blender_run_python', { code: SCRIPT })).toMatch(/^blender_off: /);
  expect(await call('blender_scene')).toMatch(/^blender_off: /);
  // The status is told even while the switch is off, and of its fields only these two are passed
  // on.
  expect(await call('blender_status')).toEqual({ state: 'connected', message: 'Blender подключён.' });
  expect(offered()).toEqual([]);
  expect(scriptsSent()).toBe(0);
  app.enabled.mockReturnValue(true);
  expect(offered()).toEqual(['blender_status', 'blender_scene', 'blender_screenshot', 'blender_run_python']);
});

// The clock stands at 0 when the call begins and at 35,000 once the owners are listed, so of
// 110,000 ms the script gets 75,000.
test('a script has the time that the checks have left of what the engine waits', async () => {
  const { port, owner } = await startTestBlender();
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  onTestFinished(() => now.mockRestore());
  const { call, approvals, send } = openTools({
    port,
    async listeners() {
      now.mockReturnValue(35_000);
      return [owner];
    },
  });
  approvals.grant(SCRIPT);
  await call('blender_run_python', { code: SCRIPT });
  expect(send).toHaveBeenLastCalledWith(expect.objectContaining({ code: SCRIPT, timeoutMs: 75_000 }));
});
