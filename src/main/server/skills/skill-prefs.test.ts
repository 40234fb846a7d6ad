/*
 * Runs the choices of skills through all their layers: a real file in a temporary folder, the
 * exchange with the server, and a test box whose answers can be broken, delayed or refused. A
 * second open() over the same file stands for a restart. The cases follow one rule from several
 * sides: the person's last stored choice holds until the server has taken it, and failures of the
 * server never undo it.
 */
import { mkdtempSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startTestBox } from '../test-box.ts';
import { createTestLog } from '../test-log.ts';
import { boxSkillPrefs, SkillPrefsStore, SkillPrefsSync } from './skill-prefs.ts';

const PREFS = '* /v1/me/skill-prefs';

async function start() {
  const { box, signIn } = await startTestBox();
  const remote = boxSkillPrefs(await signIn());
  // The account folder doesn't exist yet, so the store has to make it on its first write.
  const folder = join(mkdtempSync(join(tmpdir(), 'skills-')), 'account');
  const file = join(folder, 'skill-prefs.json');
  const { logger, lines } = createTestLog();
  return {
    box,
    remote,
    folder,
    file,
    lines,
    stored: () => JSON.parse(readFileSync(file, 'utf8')),
    /** As after a start of the application. */
    open: () => new SkillPrefsSync(new SkillPrefsStore(file, logger), remote, logger),
  };
}

test('a skill switched off without the server is off after a restart, and off there once it is back', async () => {
  const { box, remote, stored, open, file } = await start();
  await remote.write(['old']);
  // fail gives back a function that ends the fault, called below once the restart has been
  // checked.
  const mend = box.fail(PREFS, 'break');
  // Resolves although the server is broken, since the exchange logs its failure instead of
  // throwing. The doubled b is stored once, in order.
  await open().setDisabled(['b', 'a', 'b']);
  expect(stored()).toEqual({ disabled: ['a', 'b'], pending: true });
  // Only the owner may read or write the file.
  expect(statSync(file).mode & 0o777).toBe(0o600);

  const restarted = open();
  expect(restarted.disabled()).toEqual(['a', 'b']);
  mend();
  // The stored pending flag makes this exchange a write, so the choice made offline replaces old
  // at the server.
  await restarted.refresh();
  expect(await remote.read()).toEqual(['a', 'b']);
  expect(stored()).toEqual({ disabled: ['a', 'b'], pending: false });

  // Nothing is pending any more, so the next exchange is a read and the server's list wins.
  await remote.write(['elsewhere']);
  await restarted.refresh();
  expect(restarted.disabled()).toEqual(['elsewhere']);
});

test('a choice made while an earlier one is on its way is kept, and follows it', async () => {
  const { box, remote, open } = await start();
  const sync = open();
  box.fail(PREFS, { delayMs: 50 }, 1);
  const first = sync.setDisabled(['a']);
  // Gives way once, so that the second choice is made while the first is on its way.
  await Promise.resolve();
  const second = sync.setDisabled(['a', 'b']);
  await first;
  // The late answer to the first exchange is ignored, because the choices have been replaced since
  // it began.
  expect(sync.disabled()).toEqual(['a', 'b']);
  await second;
  expect(await remote.read()).toEqual(['a', 'b']);
});

test('a choice refused for the moment is sent again', async () => {
  const { box, remote, open } = await start();
  const sync = open();
  // Each of these counts as a passing refusal, so the sync doesn't give up on the server and the
  // refresh sends the pending choice again.
  for (const status of [401, 408, 425, 429, 503]) {
    box.fail(PREFS, { status }, 1);
    await sync.setDisabled([`${status}`]);
    await sync.refresh();
    expect(await remote.read()).toEqual([`${status}`]);
  }
});

test('a server that keeps no choices is asked once', async () => {
  const { box, remote, open, stored } = await start();
  const sync = open();
  // The fault lasts for one request, so the box would accept the next one. That it still holds
  // nothing at the end shows that no other was sent.
  box.fail(PREFS, { status: 404 }, 1);
  await sync.setDisabled(['a']);
  await sync.setDisabled(['a', 'b']);
  await sync.refresh();
  expect(stored()).toEqual({ disabled: ['a', 'b'], pending: true });
  expect(await remote.read()).toEqual([]);
});

test('an answer that cannot be read undoes no choice', async () => {
  const { box, open } = await start();
  const sync = open();
  await sync.setDisabled(['a']);
  // The choice has already been accepted, so these exchanges are reads; an unreadable page must
  // not pass for an empty list.
  for (const fault of ['empty', 'malformed', 'cut'] as const) {
    box.fail(PREFS, fault, 1);
    await sync.refresh();
    expect([fault, sync.disabled()]).toEqual([fault, ['a']]);
  }
});

// JSON cut short, a list of the wrong type, and a value that is no object.
test.each(['{"disabled": ["a"', '{"disabled": "a"}', '[]'])('a damaged file %s is kept beside', async (text) => {
  const { folder, file, open, lines } = await start();
  // Makes the folder and the file, so that there is something to damage.
  await open().setDisabled([]);
  writeFileSync(file, text);
  const sync = open();
  expect(sync.disabled()).toEqual([]);
  expect(lines).toEqual(['The stored choices of skills could not be understood; the file was set aside']);
  await sync.setDisabled(['b']);
  const [aside] = readdirSync(folder).filter((name) => name.includes('.damaged-'));
  // The new choice went into a fresh file, and the damaged text is still there unchanged.
  expect(readFileSync(join(folder, aside!), 'utf8')).toBe(text);
});

test('a choice that cannot be stored is told and not made', async () => {
  const { folder, open, remote } = await start();
  // A file stands where the folder should be, so the store can't create it.
  writeFileSync(folder, 'no folder');
  const sync = open();
  await expect(sync.setDisabled(['a'])).rejects.toThrow();
  // The failed choice left nothing pending, so this refresh reads and doesn't send a to the
  // server.
  await sync.refresh();
  expect(sync.disabled()).toEqual([]);
  expect(await remote.read()).toEqual([]);
});
