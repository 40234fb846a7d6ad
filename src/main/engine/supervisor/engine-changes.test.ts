import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { BoxReply } from '../../../shared/box-reply.ts';
import { smallEngine } from './test-small-engine.ts';
import { catalogOf, skillShelf, supervise, tell } from './test-supervisor.ts';

// The skill that the engine refuses must not count as a change, or the first sync would not say
// "unchanged". Both simultaneous calls report "synced", yet the generation rises only from 1 to 2:
// the changes are applied one at a time, and the second finds that the skills were provisioned
// since it looked.
test('restarts before a turn for what has changed on the server, and cuts off no other turn', async () => {
  const { texts, source } = skillShelf('offer', 'refused');
  const { supervisor } = supervise(smallEngine({ refusedSkills: ['refused'] }), { skillSource: source });
  await supervisor.ensureRunning();
  expect(supervisor.provisionedSkills()).toEqual([{ name: 'offer', description: 'Навык' }]);
  expect(await supervisor.syncSkillsIfChanged(true)).toBe('unchanged');
  texts.delete('offer');
  expect(await supervisor.syncSkillsIfChanged(false)).toBe('busy');
  expect(supervisor.currentState().generation).toBe(1);
  // Two chats send at once: one restart serves both.
  expect(await Promise.all([1, 2].map(() => supervisor.syncSkillsIfChanged(true)))).toEqual(['synced', 'synced']);
  expect(supervisor.currentState()).toMatchObject({ status: 'ready', generation: 2 });
  expect(supervisor.provisionedSkills()).toEqual([]);
});

// The engine is never started here, so each change is only written to disk. The first row changes
// nothing and still yields "synced", because nothing has been provisioned yet. Rewriting the text
// of "offer" leaves the names alone, so there only the verdict shows that the edit was noticed.
test('sees every change of the skills once, also before the engine runs', async () => {
  const { texts, source } = skillShelf('offer', 'letter');
  const off = new Set(['letter']);
  const { supervisor, directories } = supervise(smallEngine(), {
    skillSource: source,
    skillEnabled: (name) => !off.has(name),
  });
  const changes: readonly [change: () => unknown, provisioned: readonly string[]][] = [
    [() => {}, ['offer']],
    [() => texts.set('report', 'Новый'), ['offer', 'report']],
    [() => texts.set('offer', 'Вторая версия'), ['offer', 'report']],
    [() => texts.delete('report'), ['offer']],
    [() => off.add('offer'), []],
  ];
  for (const [change, provisioned] of changes) {
    change();
    expect(await supervisor.syncSkillsIfChanged(true)).toBe('synced');
    expect(supervisor.provisionedSkills().map(({ name }) => name)).toEqual(provisioned);
    expect(await supervisor.syncSkillsIfChanged(true)).toBe('unchanged');
  }
  expect(existsSync(join(directories.skills, 'offer'))).toBe(false);
});

// "synced" says that applying did not throw, not that every skill was written. The offered set is
// marked as seen in either case, which makes the second call "unchanged".
test('a skill that can not be written is not tried again before every turn', async () => {
  const { source } = skillShelf('offer');
  source.fetchBundle = async () => Promise.reject(new Error('No connection'));
  const { supervisor } = supervise(smallEngine(), { skillSource: source });
  const verdicts = [await supervisor.syncSkillsIfChanged(true), await supervisor.syncSkillsIfChanged(true)];
  expect(verdicts).toEqual(['synced', 'unchanged']);
});

test('a skill that the server withholds for a moment stays as it was, and follows once it has come', async () => {
  const { texts, source } = skillShelf('offer');
  // The clock stands still unless the test moves it, so waiting times are under its control.
  let now = 0;
  let withholds = false;
  const asked: string[] = [];
  const { supervisor, directories } = supervise(smallEngine(), {
    clock: { now: () => now },
    skillSource: {
      ...source,
      async fetchBundle(name) {
        asked.push(name);
        return withholds ? 'later' : source.fetchBundle(name);
      },
    },
  });
  // One row per sync: the verdict, the provisioned names, and the bundles asked for. `splice(0)`
  // empties the list, so each row shows the requests of its own sync only.
  const sync = async () => {
    const verdict = await supervisor.syncSkillsIfChanged(true);
    return [
      verdict,
      supervisor
        .provisionedSkills()
        .map(({ name }) => name)
        .join(),
      asked.splice(0).join(),
    ];
  };
  expect(await sync()).toEqual(['synced', 'offer', 'offer']);
  withholds = true;
  texts.set('offer', 'Вторая версия').set('report', 'Новый');
  expect(await sync()).toEqual(['synced', 'offer', 'offer,report']);
  expect(await sync()).toEqual(['unchanged', 'offer', 'offer,report']);
  // The server would deliver again, but no time has passed, so nothing is asked for. Only once the
  // clock has moved on by 180,000 ms do the new "offer" and "report" arrive.
  withholds = false;
  expect(await sync()).toEqual(['unchanged', 'offer', '']);
  now += 180_000;
  expect((await sync()).slice(0, 2)).toEqual(['synced', 'offer,report']);
  expect(readFileSync(join(directories.skills, 'offer/SKILL.md'), 'utf8')).toContain('Вторая версия');
  expect(await sync()).toEqual(['unchanged', 'offer,report', '']);
});

// The first start succeeds, and the restart that the new skill calls for does not. The error is
// caught and becomes "failed", so a caller has to look at the verdict, not wait for a rejection.
test('tells when a change could not be applied', async () => {
  const { texts, source } = skillShelf();
  const { supervisor } = supervise(smallEngine({}, { version: '2.0.0' }), { skillSource: source });
  await supervisor.ensureRunning();
  texts.set('offer', 'Новый');
  expect(await supervisor.syncSkillsIfChanged(true)).toBe('failed');
  expect(supervisor.currentState().status).toBe('fatal');
});

test('a switch of the document tools reaches the engine, also while the server is gone', async () => {
  const { source } = skillShelf();
  let documents = true;
  const { supervisor, log } = supervise(smallEngine(), { skillSource: source, hubEnabled: async () => documents });
  await supervisor.ensureRunning();
  // With the list of skills out of reach, only the comparison of the document tools can still ask
  // for a restart.
  source.listOffered = () => Promise.reject(new Error('No connection'));
  expect(await supervisor.syncSkillsIfChanged(true)).toBe('unchanged');
  expect(log).toContain('Could not check the skill set with the box: No connection');
  documents = false;
  expect(await supervisor.documentToolsStale()).toBe(true);
  expect(await supervisor.syncSkillsIfChanged(true)).toBe('synced');
  expect(await supervisor.documentToolsStale()).toBe(false);
});

// Before the first start every model passes as known and no catalog is needed. Afterwards "swift"
// is known and "new" is not, so the same trouble gives different verdicts: a known model goes
// ahead as "unchanged", a new one is "unlisted" or "unreachable".
test('brings a model up to date when a turn needs it', async () => {
  let catalog: BoxReply = catalogOf({});
  const { supervisor } = supervise(smallEngine(), { readCatalog: async () => catalog });
  expect([supervisor.knowsModel('any'), supervisor.seesImages('swift'), supervisor.catalogEntries()]).toEqual([
    true,
    false,
    [],
  ]);
  expect(await supervisor.syncModelsIfChanged('new', true)).toBe('unchanged');
  await supervisor.ensureRunning();
  // "constructor" is a property that every plain object inherits, so a careless lookup would take
  // it for a known model.
  expect([supervisor.knowsModel('new'), supervisor.knowsModel('constructor')]).toEqual([false, false]);

  const verdicts = () => Promise.all(['swift', 'new'].map((modelID) => supervisor.syncModelsIfChanged(modelID, false)));
  expect(await verdicts()).toEqual(['unchanged', 'unlisted']);
  catalog = { outcome: 'unreachable' };
  expect(await verdicts()).toEqual(['unchanged', 'unreachable']);
  catalog = catalogOf({ acceptsImage: true }, { id: 'new', name: 'Новая' });
  expect(await verdicts()).toEqual(['busy', 'busy']);

  // The first restart brings both models, so the second call finds its own already in place and
  // the generation stops at 2.
  const synced = ['swift', 'new'].map((modelID) => supervisor.syncModelsIfChanged(modelID, true));
  expect(await Promise.all(synced)).toEqual(['synced', 'synced']);
  expect(supervisor.currentState().generation).toBe(2);
  expect(supervisor.seesImages('swift')).toBe(true);
  expect(supervisor.catalogEntries()).toEqual([
    { id: 'swift', name: 'Быстрая' },
    { id: 'new', name: 'Новая' },
  ]);
});

test('a choice of skills is written at once, and reaches a running engine once its turns have ended', async () => {
  const { source } = skillShelf('offer');
  const { supervisor, directories } = supervise(smallEngine(), { skillSource: source });
  await supervisor.reprovisionSkills();
  expect(supervisor.currentState().generation).toBe(0);
  expect(existsSync(join(directories.skills, 'offer', 'SKILL.md'))).toBe(true);

  await supervisor.ensureRunning();
  await tell(supervisor, 'session.status', { sessionID: 'chat', status: { type: 'busy' } });
  // An idle status without a session belongs to no conversation and must not end the turn of
  // "chat".
  await tell(supervisor, 'session.status', { status: { type: 'idle' } });
  const applied = supervisor.reprovisionSkills();
  // The end of a turn in another conversation does not release the restart either.
  await tell(supervisor, 'session.idle', { sessionID: 'other' });
  expect(supervisor.currentState()).toMatchObject({ status: 'ready', generation: 1 });
  await tell(supervisor, 'session.idle', { sessionID: 'chat' });
  await applied;
  expect(supervisor.currentState()).toMatchObject({ status: 'ready', generation: 2 });
});

// The engine reports only "other" as busy. When its events resume, "chat" is looked up and
// dropped, while "other" goes on holding the restart until its own idle event.
test('a turn that ended while nothing was heard of the engine holds no restart up', async () => {
  const { supervisor } = supervise(smallEngine({ busy: ['other'] }));
  await supervisor.ensureRunning();
  for (const sessionID of ['chat', 'other']) {
    await tell(supervisor, 'session.status', { sessionID, status: { type: 'busy' } });
  }
  const applied = supervisor.reprovisionSkills();
  // The listener is set before the silence is provoked, so that the resumption can't be missed.
  const resumed = new Promise<void>((resolve) => void supervisor.onResumed(resolve));
  await supervisor.client().request({ method: 'POST', path: '/fall-silent' });
  await resumed;
  await tell(supervisor, 'session.created', {});
  expect(supervisor.currentState().generation).toBe(1);
  await tell(supervisor, 'session.idle', { sessionID: 'other' });
  await applied;
  expect(supervisor.currentState().generation).toBe(2);
});

// A status of "retry" counts as a running turn. No idle event ever comes, so the restart goes
// ahead when the cap of 20 ms runs out.
test('a turn that does not end holds the restart up for a while only', async () => {
  const { supervisor, log } = supervise(smallEngine(), { idleWaitCapMs: 20 });
  await supervisor.ensureRunning();
  await tell(supervisor, 'session.status', { sessionID: 'chat', status: { type: 'retry' } });
  await supervisor.reprovisionSkills();
  expect(log).toContain('engine: the running turn did not end in time; restarting anyway');
  expect(supervisor.currentState().generation).toBe(2);
});

// The syncs answer quietly because they are asked before every turn, whereas an explicit request
// rejects with the reason of the disposal.
test('applies nothing once the account has left', async () => {
  const { supervisor } = supervise();
  await supervisor.dispose();
  expect(await supervisor.syncSkillsIfChanged(true)).toBe('unchanged');
  expect(await supervisor.syncModelsIfChanged('swift', true)).toBe('unchanged');
  await expect(supervisor.reprovisionSkills()).rejects.toThrow('Engine supervisor is disposed');
});
