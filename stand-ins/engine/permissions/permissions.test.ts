/*
 * Checks the rule lookup on its own, then the desk that applies it. The desk tests go through
 * `openDesk`, which records published events in an array and hands out an `edit` helper that asks
 * under the `configured` rules alone, without the defaults. A call that needs an answer is already
 * pending when `edit` returns, since nothing before the wait is asynchronous; so the tests can
 * read `pending` at once, reply by id and only then await the call.
 */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createPermissionDesk, PermissionRefused } from './permission-desk.ts';
import { actionFor, DEFAULT_RULES, isSwitchedOff, type PermissionRule, rulesOf } from './permission-rules.ts';

/**
 * Order matters within a permission: `secret.json` fits both `edit` patterns, and the later `deny`
 * wins over the general `ask`.
 */
const configured = rulesOf({
  read: { '*secret.json': 'deny' },
  edit: { '*': 'ask', '*secret.json': 'deny' },
  bash: 'deny',
  'orvanta_*': 'ask',
});

// The third column is appended after the defaults and `configured`, so it has the last word:
// `edit: 'allow'` lifts even the earlier `deny` on `secret.json`.
test.each<[string, string, readonly PermissionRule[], string]>([
  ['read', 'notes.md', [], 'allow'],
  ['read', '../elsewhere/secret.json', [], 'deny'],
  ['edit', 'notes.md', [], 'ask'],
  ['edit', 'secret.json', rulesOf({ edit: 'allow' }), 'allow'],
  ['orvanta_figures-rate', '*', [], 'ask'],
  ['orvanta_figures-rate', '*', rulesOf({ '*': 'deny' }), 'deny'],
  ['hub_document_read', '*', [], 'allow'],
  ['external_directory', '/etc/*', [], 'ask'],
])('%s of %s', (permission, subject, later, action) => {
  expect(actionFor([...DEFAULT_RULES, ...configured, ...later], permission, subject)).toBe(action);
});

test('a tool is offered while any call of it could be allowed', () => {
  const off = (permission: string, later: readonly PermissionRule[] = []) =>
    isSwitchedOff([...DEFAULT_RULES, ...configured, ...later], permission);
  expect(off('bash')).toBe(true);
  expect(off('edit')).toBe(false);
  expect(off('edit', rulesOf({ edit: 'deny' }))).toBe(true);
  expect(off('edit', rulesOf({ edit: { '*': 'deny', 'drafts/*': 'ask' } }))).toBe(false);
});

function openDesk(folder = mkdtempSync(join(tmpdir(), 'orvanta-desk-'))) {
  const events: { type: string; properties: Readonly<Record<string, unknown>> }[] = [];
  const publish = (_: string, type: string, properties: Readonly<Record<string, unknown>>) =>
    events.push({ type, properties });
  const desk = createPermissionDesk({ events: { publish }, folder });
  const stop = new AbortController();
  const edit = (file: string) =>
    desk.ask(
      {
        sessionID: 'ses',
        projectID: 'project',
        directory: '/chat',
        tool: { messageID: 'msg', callID: 'call' },
        rules: configured,
        abort: stop.signal,
      },
      { permission: 'edit', patterns: [file], always: ['drafts/*'], metadata: { filepath: file } },
    );
  return { desk, events, stop, edit, folder };
}

test('a call waits for the person, and a refusal with words reaches the model', async () => {
  const { desk, events, edit } = openDesk();
  const allowed = edit('one.md');
  const refused = edit('two.md');
  const [one, two] = desk.pending('/chat');
  expect(events[0]).toEqual({ type: 'permission.asked', properties: one });
  expect(desk.pending('/another')).toEqual([]);

  expect(desk.reply(one!.id, 'once')).toBe(true);
  // The first reply took the request out, so its id is unknown now.
  expect(desk.reply(one!.id, 'once')).toBe(false);
  await allowed;
  expect(events.at(-1)).toEqual({
    type: 'permission.replied',
    properties: { sessionID: 'ses', requestID: one!.id, reply: 'once' },
  });
  desk.reply(two!.id, 'reject', 'Save it elsewhere.');
  await expect(refused).rejects.toMatchObject({
    hasMessage: true,
    message:
      'The user rejected permission to use this specific tool call with the following feedback: Save it elsewhere.',
  });
  // A rule denies this one before it reaches the waiting room, so nothing is left pending.
  await expect(edit('secret.json')).rejects.toThrow(PermissionRefused);
  expect(desk.pending('/chat')).toEqual([]);
});

test('a lasting yes holds after a restart, until it is taken back', async () => {
  const { desk, edit, folder } = openDesk();
  const first = edit('drafts/a.md');
  desk.reply(desk.pending('/chat')[0]!.id, 'always');
  // The grant is written only after the reply has woken the call; a desk opened before this await
  // could miss it.
  await first;

  const later = openDesk(folder);
  await later.edit('drafts/b.md');
  const [saved] = later.desk.saved('project');
  expect(saved).toMatchObject({ action: 'edit', resource: 'drafts/*' });
  expect(later.desk.forget(saved!.id)).toBe(true);
  // Not awaited: with the grant gone, this call waits for an answer that the test never gives.
  void later.edit('drafts/c.md').catch(() => {});
  expect(later.desk.pending('/chat')).toHaveLength(1);
});

test('damaged permissions count for nothing and are kept aside', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-desk-'));
  // Has to be written before the desk opens, since the file is read at creation.
  writeFileSync(join(folder, 'saved-permissions.json'), '[{"id":"per');
  const { desk, edit } = openDesk(folder);
  const allowed = edit('drafts/a.md');
  desk.reply(desk.pending('/chat')[0]!.id, 'always');
  await allowed;
  // The name of the copy holds a timestamp, so the contents are compared instead.
  const kept = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'));
  expect(kept).toContain('[{"id":"per');
});

test('nothing waits for a turn that was stopped or a conversation that is gone', async () => {
  const { desk, events, edit, stop } = openDesk();
  const orphaned = edit('one.md');
  desk.drop('ses');
  await expect(orphaned).rejects.toThrow('deleted');
  const stopped = edit('two.md');
  stop.abort(new Error('stopped'));
  await expect(stopped).rejects.toThrow('stopped');
  expect(desk.pending('/chat')).toEqual([]);
  // Giving up publishes a `reject` as well: one for the drop, one for the abort.
  expect(events.filter(({ type }) => type === 'permission.replied')).toHaveLength(2);
});
