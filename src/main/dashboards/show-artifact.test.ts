/*
 * Runs createShowArtifact against a fake server, history and model catalogue, with nothing mocked
 * below that level. The handler helper builds one tool per test, so what the tool remembers
 * between calls (ids it wrote, dashboards saved for stopped turns, attempt counts) carries over
 * from one ask to the next. Tests send calls through ask or error and then look at two things: the
 * answer that the model would read, and the list of writes that reached the server. Where the
 * order of calls matters, a test relies on that shared memory, so its steps can't be reordered
 * freely.
 */
import { expect, test } from 'vitest';
import type { ArtifactVersionView, ArtifactView } from '../../contract/artifacts.ts';
import type { JsonObject } from '../../contract/json-object.ts';
import type { EngineMessage } from '../../shared/engine-session.ts';
import { refusal, success } from '../../shared/result.ts';
import type { DashboardDraft, DashboardWrite } from '../server/library/box-artifacts.ts';
import { createShowArtifact, type ShowArtifactDeps } from './show-artifact.ts';

/**
 * No test passes its own list of allowed models, so these ids and names are judged by the tool's
 * default list. The name of the strong one is quoted in the refusal that the weak one gets.
 */
const MODELS = [
  { id: 'weak', name: 'Малая' },
  { id: 'strong', name: 'Наша deepseek v4.1 flash' },
];
const SPEC = {
  version: 2,
  title: 'Продажи',
  blocks: [{ id: 'b1', kind: 'chart', chart: { type: 'bar', slice: 's' } }],
};
/**
 * Its controller is dropped at once, so this signal can never abort: save takes the caller to be
 * still waiting.
 */
const AWAITED = new AbortController().signal;
/**
 * Each error becomes a "- " line of the refusal, and comes back in the reasons that a later
 * success reports.
 */
const REFUSED: DashboardWrite = { kind: 'refused', code: 'invalid_spec', errors: ['a is missing', 'b is wrong'] };

/**
 * The state is laid over the completed status, so a caller can add input or metadata, or replace
 * the status itself.
 */
const call = (tool: string, state: JsonObject): EngineMessage => ({
  info: { id: tool, role: 'assistant' },
  parts: [{ type: 'tool', tool, state: { status: 'completed', ...state } }],
});
/**
 * Fields of the artifact override version 1 and the title, while more lands beside the artifact in
 * the metadata, which is where artifactSources belongs.
 */
const shown = (artifact: JsonObject, more = {}) =>
  call('show_artifact', { input: {}, metadata: { artifact: { version: 1, title: 'Продажи', ...artifact }, ...more } });
/**
 * Its id is the turn that ask sends by default, so the history holds the message which opened the
 * turn.
 */
const QUESTION: EngineMessage = { info: { id: 'question', role: 'user' }, parts: [{ type: 'text', text: 'Покажи' }] };

/**
 * Here more is spread last, so it can add notes or replace the whole version. The cast is needed
 * because only the fields that the tool reads are filled in.
 */
const saved = (id: string, n: number, more = {}) =>
  ({
    kind: 'saved',
    view: { artifact: { id, title: 'Продажи' }, version: { n, spec: {} }, ...more } as ArtifactView,
  }) as const;

interface Write extends DashboardDraft {
  /**
   * Null for a create, the dashboard's id for a new version. Tests tell the two server methods
   * apart by this alone.
   */
  readonly to: string | null;
}

/** The server saves everything unless told otherwise. */
function handler(
  deps: Partial<ShowArtifactDeps> & {
    /**
     * Stands behind both create and addVersion, and may answer late, which the tests on
     * overlapping calls need.
     */
    write?(write: Write): DashboardWrite | Promise<DashboardWrite>;
    readonly savedSpec?: JsonObject | undefined;
  } = {},
) {
  const writes: Write[] = [];
  // The request is recorded before the hook answers, so refused writes are counted too. By default
  // the version number is the count of writes so far: the second write of a test is saved as
  // version 2.
  const write = async (request: Write) => {
    writes.push(request);
    return deps.write?.(request) ?? saved(request.to ?? 'new', writes.length);
  };
  // The overrides are spread last and replace any default below.
  const show = createShowArtifact({
    history: async () => [QUESTION],
    catalog: () => MODELS,
    server: {
      create: (draft) => write({ to: null, ...draft }),
      addVersion: (to, draft) => write({ to, ...draft }),
      // Only "late" exists on the server for this lookup, and it belongs to the session "chat".
      // Any other id depends on the history or on an earlier write in the same test.
      head: async (id) =>
        id === 'late' ? success({ artifact: { id, sourceThreadId: 'chat' } } as ArtifactView) : refusal('not_found'),
      // Without a savedSpec the second look at a saved version fails, and the server's own notes
      // then pass through unfiltered.
      version: async (_, n) =>
        deps.savedSpec ? success({ n, spec: deps.savedSpec } as ArtifactVersionView) : refusal('unreachable'),
    },
    temporary: () => false,
    // No chart has a card by default, so the card check ends before it needs the history.
    chartCard: () => null,
    ...deps,
  });
  // Fields in more replace those of the call, so a test can change the session, model, turn or
  // signal without repeating the rest.
  const ask = (args: JsonObject, more = {}) =>
    show({
      sessionID: 'chat',
      directory: '/chat',
      model: 'strong',
      turn: 'question',
      args,
      abandoned: AWAITED,
      ...more,
    });
  // Null means that the dashboard was shown, so a test can compare one value for both outcomes.
  const error = async (...request: Parameters<typeof ask>) => {
    const answer = await ask(...request);
    return 'error' in answer ? answer.error : null;
  };
  return { ask, error, writes };
}

test('a dashboard is saved, and the model gets its receipt with all that it should know', async () => {
  const told = { repaired: ['theirs'], notes: [{ code: 'empty_slice', message: 'slice s is empty' }] };
  const { ask, writes } = handler({ write: () => saved('new', 1, told) });
  const sources = [{ id: 's1', kind: 'web', links: [{ url: 'https://a.ru' }] }];
  // Three repairs are packed into one call: the whole spec is text, the version in it is text, and
  // so are the sources. Each must be reported on its own.
  const answer = await ask({ spec: JSON.stringify({ ...SPEC, version: '2', sources: JSON.stringify(sources) }) });

  const receipt = { artifactId: 'new', version: 1, saved: true, title: 'Продажи' };
  // The history has no sign that the page was opened, so the source loses its links and is marked
  // as unconfirmed.
  const unconfirmed = [{ id: 's1', kind: 'web', unconfirmed: true }];
  expect(answer).toMatchObject({ metadata: { artifact: receipt, artifactSources: unconfirmed } });
  // The server must get the mended spec: the number 2 for the version, and the checked sources in
  // place of those sent.
  expect(writes).toEqual([{ to: null, spec: { ...SPEC, sources: unconfirmed }, threadId: 'chat', turnId: 'question' }]);
  // The output is one line of JSON and then a sentence. Splitting at the line break works because
  // JSON.stringify escapes any break inside a string.
  const [json = '', sentence] = 'output' in answer ? answer.output.split('\n') : [];
  // The order counts: the tool's own repairs come before the server's, but the server's notes come
  // before those on sources.
  expect(JSON.parse(json)).toEqual({
    ...receipt,
    repaired: [
      'the spec was a JSON string; parsed it',
      'version: was the text "2"; read it as the number 2',
      'sources was a JSON string; parsed it',
      'theirs',
    ],
    notes: ['slice s is empty', expect.stringMatching(/^sources\[0\] \("s1"\)\.links: https:\/\/a\.ru was not opened/)],
  });
  expect(sentence).toMatch(/^Shown to the person and saved on the server\./);
});

// The history holds no receipt for "late", so only the server's word on the chat it came from lets
// the change through.
test('one that the server has saved for a stopped turn is changed as any other of its chat', async () => {
  const { ask, error, writes } = handler();
  await ask({ artifactId: 'late', spec: SPEC });
  expect(writes.map(({ to }) => to)).toEqual(['late']);
  // The write just made is remembered under its session, so it doesn't help another one, and the
  // server names "chat" as the source.
  expect(await error({ artifactId: 'late', spec: SPEC }, { sessionID: 'another' })).toMatch(
    /is not a dashboard of this chat/,
  );
});

const GROUPS = ['r', 't'].map((id) => ({ id, title: id, role: 'group', semantic: { t: 'category' } }));
const PRICES_SPEC = {
  version: 2,
  title: 'Цены',
  datasets: [{ id: 'ds', version: 1 }],
  slices: { rt: { dataset: 'ds', group_by: ['r', 't'], measures: [{ id: 'm', agg: 'avg', column: 'Цена' }] } },
  blocks: [{ id: 'c', kind: 'chart', chart: { type: 'bar', title: 'Цены', slice: 'rt', enc: { x: 'r', y: 'm' } } }],
};
/**
 * Two rows share the same "r" with the values 5 and 6. The chart has only "r" on its x axis, and
 * two averages can't be merged without their counts, so it can't be drawn.
 */
const PRICES = {
  slices: {
    rt: {
      dataset: { id: 'ds', version: 1 },
      columns: [...GROUPS, { id: 'm', title: 'Цена', role: 'measure', semantic: { t: 'number' } }],
      rows: [
        ['Юг', 'Стол', 5],
        ['Юг', 'Стул', 6],
      ],
      truncated: false,
    },
  },
};
const NOT_DRAWN =
  'chart "c" is not drawn, the person sees a note in its place: slice "rt" has several rows for one "r", and avg can\'t be put together; group it by "r" alone, or set enc.color to "t"';
/**
 * The first has the code that gives way once the tool can work out the drawing itself; the second
 * must survive in any case.
 */
const OLD_NOTES = [
  { code: 'chart_not_drawn', message: 'an older rule' },
  { code: 'condition_false', message: 'theirs' },
];

// sliceResults come with the answer to the write, kept is what the saved version holds when it is
// fetched afterwards. Only when both are missing does the server's older note on the drawing stay.
test.each<[what: string, sliceResults: object | undefined, kept: object | undefined, notes: object[], told: string[]]>([
  ['has no notes', PRICES, undefined, [], [NOT_DRAWN]],
  ['has only rules of its own', PRICES, undefined, OLD_NOTES, ['theirs', NOT_DRAWN]],
  ['holds no numbers', undefined, PRICES, OLD_NOTES, ['theirs', NOT_DRAWN]],
  ['holds no numbers, and nor does the saved version', undefined, undefined, OLD_NOTES, ['an older rule', 'theirs']],
])('the model reads what isn’t drawn when the server’s answer %s', async (_, sliceResults, kept, notes, told) => {
  const { ask } = handler({
    write: () => saved('new', 1, { version: { n: 1, spec: PRICES_SPEC, sliceResults }, notes }),
    savedSpec: kept && { ...PRICES_SPEC, sliceResults: kept },
  });
  const answer = await ask({ spec: PRICES_SPEC });
  const [json = ''] = 'output' in answer ? answer.output.split('\n') : [];
  // toMatchObject compares arrays by length and order, so a note that should have been dropped
  // fails the test.
  expect(JSON.parse(json)).toMatchObject({ notes: told });
});

test('half a dashboard never takes the place of a whole one', async () => {
  const { ask, writes } = handler();
  // The text of the whole spec breaks off here; in the next call only the nested text of datasets
  // does. The two cuts are found at different stages of reading.
  await ask({ spec: JSON.stringify(SPEC).slice(0, -10) });
  await ask({ spec: { ...SPEC, datasets: '[{"id":"ds_1","version":1},{"id' } });
  // Both are still written, but without a turn id, by which the server would put them in place of
  // an earlier version of that turn.
  expect(writes.map(({ turnId }) => turnId)).toEqual([undefined, undefined]);
});

// The rows follow the order of the checks. The temporary chat also has no model, and the weak
// model sends no spec, so each shows which reason wins. Only the refusals about the spec count as
// an attempt.
test.each<[string, JsonObject, RegExp, object?]>([
  ['a temporary chat', {}, /^Nothing was shown: this is a temporary chat/, { sessionID: 'temporary', model: null }],
  ['an unknown model', {}, /^Orvanta could not tell which model/, { model: null }],
  ['a weak model', {}, /^Эта модель плохо строит дашборды\. Переключитесь на «Наша deepseek/, { model: 'weak' }],
  ['an empty id', { artifactId: '' }, /^artifactId must be the id from/],
  [
    'a single block',
    { blockId: 'b1', spec: SPEC },
    /:\n- changing one block by blockId is not supported.*\nThis was attempt 1/,
  ],
  ['no dashboard', { spec: null }, /^spec is required: .*\nThis was attempt 1 of 3/],
  ['a text that is no dashboard', { spec: 'дашборд' }, /\n- the spec is a string but not valid JSON/],
  [
    'the first version',
    { spec: '{"version":1,"blocks":"["}' },
    /\n- Dashboards are built in version 2 only: .*\{"id": "ds_…", "version": N\}/,
  ],
  [
    'a stranger’s dashboard',
    { artifactId: 'other', spec: SPEC },
    /^artifactId "other" is not a dashboard of this chat/,
  ],
  ['a dashboard that was never saved', { artifactId: 'local', spec: SPEC }, /^This dashboard lives only in this chat/],
])('%s is refused before anything reaches the server', async (_, args, message, more) => {
  const { error, writes } = handler({
    // "local" has a receipt that says it wasn't saved, while "other" has none at all, which leads
    // to two different refusals.
    history: async () => [QUESTION, shown({ artifactId: 'local', saved: false })],
    temporary: (sessionID) => sessionID === 'temporary',
  });
  expect(await error(args, more)).toMatch(message);
  expect(writes).toEqual([]);
});

// The first column is the part of the message that names the need, or null where the call must
// succeed without a history. A source of kind "file" needs no check, one of kind "user_words"
// does.
test.each([
  ["to check the dashboard's chart types", { chartCard: () => '/bar.md' }, { spec: SPEC }],
  ["to check the dashboard's sources", {}, { spec: { ...SPEC, sources: [{ kind: 'user_words' }] } }],
  ['to number the new version', {}, { artifactId: 'a', spec: SPEC }],
  [null, {}, { spec: { ...SPEC, sources: [{ kind: 'file' }] } }],
])('an unreadable history keeps a call from going on only where it is needed: %s', async (need, deps, args) => {
  const refusal = await handler({ history: async () => null, ...deps }).error(args);
  expect(refusal).toEqual(need === null ? null : expect.stringContaining(need));
});

test.each<[DashboardWrite, RegExp]>([
  [{ kind: 'refused', code: 'not_found', errors: [] }, /no longer on the server/],
  [{ kind: 'refused', code: 'busy', errors: ['x'] }, /^The server is busy/],
  [{ kind: 'refused', code: 'payload_too_large', errors: [] }, /did not accept this dashboard \(payload_too_large\)/],
  [{ kind: 'unreachable' }, /so this dashboard was not built/],
  [{ kind: 'signed_out' }, /sign in again/],
  [{ kind: 'server_failed' }, /the server failed/],
  [{ kind: 'unclear' }, /it is unknown whether it was saved/],
])('what the server answers to a call is told and uses up no attempt: %j', async (write, message) => {
  const { error } = handler({ write: () => write });
  // Four rounds go one past the limit of three, so a refusal that was counted by mistake would
  // change its text on the way.
  for (let repeat = 0; repeat < 4; repeat += 1) {
    const told = await error({ spec: SPEC });
    expect(told).toMatch(message);
    expect(told).not.toMatch(/attempt \d/);
  }
});

test('the third refusal in a row tells the model to stop; a success names them all and lets it begin anew', async () => {
  let refuses = true;
  const { ask, error } = handler({ write: () => (refuses ? REFUSED : saved('new', 1)) });
  const opening = 'The spec was not accepted, nothing was shown.';
  const points = '- a is missing\n- b is wrong';
  expect(await error({ spec: SPEC })).toBe(
    `${opening} Fix every point and call show_artifact again with the full spec:\n${points}\nThis was attempt 1 of 3 for this dashboard in this turn. Fix it yourself and call show_artifact again now: do not ask the person and do not suggest another model.`,
  );
  expect(await error({ spec: SPEC })).toContain('This was attempt 2 of 3');
  // Another title without an artifactId makes another dashboard, with its own count. Another turn
  // does so too, which is why the first count goes on to 3 below.
  expect(await error({ spec: { ...SPEC, title: 'Другой' } })).toContain('This was attempt 1 of 3');
  expect(await error({ spec: SPEC }, { turn: 'next' })).toContain('This was attempt 1 of 3');
  expect((await error({ spec: SPEC }))?.split('\n').slice(0, 3).join('\n')).toBe(
    `${opening} It was refused 3 times in a row in this turn: the attempts on this dashboard are spent, so stop here:\n${points}`,
  );

  refuses = false;
  const reasons = ['a is missing', 'b is wrong'];
  // Three entries, not five: the refusals of the other title and of the other turn aren't among
  // them.
  const attempts = { metadata: { artifactAttempts: [{ reasons }, { reasons }, { reasons }] } };
  expect(await ask({ spec: SPEC })).toMatchObject(attempts);
  refuses = true;
  expect(await error({ spec: SPEC })).toContain('This was attempt 1 of 3');
});

test('a chart whose card was not read is refused with its path, the first time for free', async () => {
  // The handler returns this same array on each call, so what is pushed later is seen by the next
  // one.
  const history = [QUESTION];
  const { ask, error } = handler({ history: async () => history, chartCard: (type) => `/cards/${type}.md` });
  const chart = (id: string, type: string) => ({ id, kind: 'chart', chart: { type, slice: 's' } });
  const args = { spec: { ...SPEC, blocks: [chart('b1', 'bar'), chart('b2', 'pie'), chart('b3', 'bar')] } };
  const first = await error(args);
  // Three charts give two points, since "b1" and "b3" share the type "bar".
  expect(first?.match(/^- .*/gm)).toEqual([
    `- Chart type "bar" on "b1" (slice "s"), "b3" (slice "s"): no hint in the passport gives it for this slice, and its card was not opened in this chat. Read /cards/bar.md, then call show_artifact again. Only a slice's hinted type under the passport's slice id goes without a card.`,
    expect.stringContaining('Read /cards/pie.md'),
  ]);
  expect(first).toMatch(
    /\nThis refusal used up no attempt for this dashboard; a repeat without reading the card will\.$/,
  );
  // The same call without the cards read in between is no longer free.
  expect(await error(args)).toContain('This was attempt 1 of 3');
  // A card counts as read when the history holds a finished read of exactly its path.
  history.push(...['bar', 'pie'].map((type) => call('read', { input: { filePath: `/cards/${type}.md` } })));
  expect(await ask(args)).toHaveProperty('output');
});

test('versions of one dashboard are written one after another, and keep the links that it had', async () => {
  const links = [{ url: 'https://a.ru' }];
  // Ids of the writes that are running now; a create stands in it as the text "null".
  const under: string[] = [];
  // The highest number of writes seen at once, for "old" and for all dashboards together.
  const most = { one: 0, all: 0 };
  const { ask, writes } = handler({
    history: async () => [
      QUESTION,
      shown({ artifactId: 'old', saved: true }, { artifactSources: [{ id: 's', links }] }),
    ],
    async write({ to }) {
      under.push(String(to));
      most.all = Math.max(most.all, under.length);
      most.one = Math.max(most.one, under.filter((id) => id === 'old').length);
      // Leaves the event loop a turn, so that writes which are allowed to overlap really do.
      await new Promise(setImmediate);
      under.splice(under.indexOf(String(to)), 1);
      return saved(to ?? 'new', 2);
    },
  });
  const next = {
    artifactId: 'old',
    spec: { ...SPEC, sources: [{ id: 's', kind: 'web', links: [{ url: 'https://a.ru/' }] }] },
  };
  // Four calls about three dashboards: the two for "old" must queue, the others run beside them,
  // hence 1 and 3.
  await Promise.all([ask(next), ask(next), ask({ spec: SPEC }), ask({ spec: { ...SPEC, title: 'Другой' } })]);
  expect(most).toEqual({ one: 1, all: 3 });
  // The link was sent with a closing slash and is saved as the earlier version had it, still
  // confirmed. The second write takes it from the tool's memory of the first.
  expect(writes.filter(({ to }) => to === 'old').map(({ spec }) => spec.sources)).toEqual(
    Array(2).fill([{ id: 's', kind: 'web', links }]),
  );
});

test('a dashboard that was just made can be changed before the history tells of it', async () => {
  const { ask } = handler();
  await ask({ spec: SPEC });
  // The history still holds only the question, so the id is accepted because the tool remembers
  // writing it.
  expect(await ask({ artifactId: 'new', spec: SPEC })).toMatchObject({ metadata: { artifact: { version: 2 } } });
});

test('a dashboard whose turn was stopped while it was saved is no second one when it is asked for again', async () => {
  let isGone = false;
  const stop = new AbortController();
  const { ask, error, writes } = handler({
    async write({ to }) {
      await new Promise(setImmediate);
      return isGone ? { kind: 'refused', code: 'not_found', errors: [] } : saved(to ?? `new ${writes.length}`, 1);
    },
  });
  // The signal aborts before the write is answered, so the save succeeds with nobody waiting and
  // its id is set aside.
  const stopped = ask({ spec: SPEC }, { abandoned: stop.signal });
  stop.abort();
  await Promise.all([stopped, ask({ spec: SPEC })]);
  await ask({ spec: SPEC });
  // The second call adds a version to "new 1", which was set aside. It was heard this time, so the
  // third call creates a dashboard again.
  expect(writes.map(({ to }) => to)).toEqual([null, 'new 1', null]);

  // The signal is already aborted, so the fourth write, "new 4", is set aside as well.
  await ask({ spec: SPEC }, { abandoned: stop.signal });
  isGone = true;
  // A not_found must clear the id that was set aside, or each repeat would go to a dashboard that
  // is gone. The next call then creates a new one.
  expect(await error({ spec: SPEC })).toMatch(/without artifactId/);
  isGone = false;
  await ask({ spec: SPEC });
  expect(writes.slice(3).map(({ to }) => to)).toEqual([null, 'new 4', null]);
});
