/*
 * Decides what the practice model sends back for one request. A request for a summary is served
 * first; otherwise `readTurn` condenses the conversation into a Turn, the first of RULES that
 * matches gives the answer, and `practiceAnswer` speaks when none does. Work with tools spreads
 * over several requests: an answer yields a call and ends, and the next request brings the outcome
 * in `turn.results` while `turn.asked` is still the same text, so the same rule matches and goes
 * on from there. Progress is therefore read from the messages and not stored here.
 */
import { DAILY_BUDGET_EXHAUSTED } from '../../../src/contract/budgets.ts';
import { BLENDER_RUN_PYTHON, BROWSER_LOOK, BROWSER_READ } from '../../../src/contract/tool-names.ts';
import { ReadyReply } from '../checked-routes.ts';
import { TROUBLE_WORDS } from '../dashboards/record-troubles.ts';
import { fillForm, search } from './act-on-page.ts';
import type { ChatRequest } from './chat-request.ts';
import { compute } from './compute.ts';
import { addRegions, makeDashboard } from './make-dashboard.ts';
import { MARKDOWN_SAMPLES } from './markdown-samples.ts';
import { inWords, longText, type Piece, say } from './piece.ts';
import { practiceAnswer, summaryAskedFor, tellPage, tellResults } from './practice-answer.ts';
import { readFoundFile } from './read-found-file.ts';
import { readTurn, type Surroundings, type Turn } from './read-turn.ts';
import { ASKS_FOR_LATER, REMINDER, schedule } from './schedule.ts';
import { readSpokenCalls } from './spoken-calls.ts';
import { type Move, noSuchTool, type Work, workThrough } from './work-through.ts';

/**
 * A ReadyReply carries an HTTP status and a body, for errors; everything else is a sequence of
 * pieces, produced as it is consumed.
 */
type Answer = ReadyReply | Iterable<Piece>;

interface Rule {
  readonly when: RegExp;
  /** `rest` is what follows the word that the rule knows. */
  answer(rest: string, turn: Turn): Answer;
}

/**
 * Both constants are pasted into the pattern of `command` as they are, so `|` separates
 * alternatives. They may precede the word in this order: «Пожалуйста, покажите таблицу».
 */
const POLITE = 'пожалуйста';
const VERBS = 'покажи|дай|сделай|составь|напиши|нарисуй|приведи';
/** At the start of a message, however it is inflected, asked for and punctuated. */
const command = (forms: string) =>
  new RegExp(`^\\P{L}*(?:${POLITE}\\P{L}+)?(?:(?:${VERBS})(?:те)?\\P{L}+)?(?:${forms})(?!\\p{L})`, 'iu');

/**
 * What stands in `error` for these statuses is a bare code; for other statuses the rule below
 * sends an object with a message.
 */
const REFUSALS: Readonly<Record<number, string>> = {
  401: 'unauthorized',
  402: DAILY_BUDGET_EXHAUSTED,
  403: 'forbidden',
  404: 'not_found',
};

/**
 * The first match wins, so a narrow rule must precede a broader one: «Найди в файлах правила» also
 * fits the plain «найди» further down, which would search the page instead. Lookaheads check what
 * follows without consuming it, and so leave it in `rest`.
 */
const RULES: readonly Rule[] = [
  {
    when: command('подзадач[ау](?=\\P{L}*\\p{L})'),
    answer: (rest, turn) => {
      // «подзадача: работай 10» leaves «: работай 10», and without the punctuation the prompt is
      // «работай 10», itself a command that RULES know.
      const prompt = rest.replace(/^[\s:.,—–-]+/, '');
      return callOnce(turn, 'task', { description: prompt.slice(0, 60), prompt, subagent_type: 'general' });
    },
  },
  {
    when: command('вызови(?:те)?(?=[^\\p{L}\\n{]+[\\w-]|\\s+(?:вс[её]\\s+)?вместе)'),
    // `rest` isn't used, because the calls are read from the whole message again.
    answer: (_rest, turn) => callAsSpoken(turn),
  },
  { when: command('засеки(?:те)?'), answer: (rest) => times(numberIn(rest) ?? 150) },
  { when: command('длинно'), answer: (rest) => long(numberIn(rest) ?? 500) },
  { when: command('(?:по)?молчи(?:те)?'), answer: (rest) => silence(numberIn(rest) ?? 15) },
  { when: command('ошибк[ау]\\P{L}*обрыв\\p{L}*'), answer: () => brokenOff() },
  {
    when: command('ошибк[ау](?=\\P{L}*[45]\\d\\d(?!\\d))'),
    // The lookahead asks for digits and leaves them in `rest`, so a number is found. «ошибка 429»
    // has no entry in REFUSALS and gets the message with its status; 403 gets `forbidden`.
    answer(rest) {
      const status = numberIn(rest)!;
      const error = REFUSALS[status] ?? { message: `The practice model was asked for status ${status}` };
      return new ReadyReply({ status, body: { error } });
    },
  },
  { when: command('подумай(?:те)?'), answer: () => think() },
  { when: command('спроси(?:те)?'), answer: (_rest, turn) => callOnce(turn, 'question', QUESTION) },
  { when: command('план'), answer: (_rest, turn) => workThrough(turn, PLANNED_WORK) },
  { when: command('работай(?:те)?'), answer: (rest, turn) => workThrough(turn, longWork(numberIn(rest) ?? 10)) },
  { when: command('источник(?:и|ов)?'), answer: (rest, turn) => workThrough(turn, searches(rest)) },
  {
    when: command('что (?:\\p{L}+ )?на (?:этой )?странице'),
    answer: (_rest, turn) => callOnce(turn, BROWSER_LOOK, {}, tellPage),
  },
  {
    when: command('прочитай(?:те)? (?:эту )?стать[юи]'),
    answer(rest, turn) {
      // «Прочитай статью: туман» gives the goal «туман». Without one the argument is left out
      // rather than sent empty.
      const goal = rest.replace(/^\P{L}+/u, '');
      return callOnce(turn, BROWSER_READ, goal ? { goal } : {}, tellPage);
    },
  },
  {
    when: command('найди(?:те)? в (?:моих )?«?файлах»?(?=\\P{L}*[\\p{L}\\d])'),
    // The work is built anew for each request from the results so far: reading the file becomes a
    // second move only once the search result contains an id.
    answer: (rest, turn) => workThrough(turn, readFoundFile(rest, turn)),
  },
  { when: command('найди(?:те)?(?=\\P{L}*\\p{L})'), answer: (rest, turn) => workThrough(turn, search(rest, turn)) },
  { when: command('заполни(?:те)? форму'), answer: (rest, turn) => workThrough(turn, fillForm(rest, turn)) },
  {
    // A sum and nothing else: no words follow.
    when: command('(?:(?:по)?считай(?:те)?|вычисли(?:те)?|сколько будет)(?=\\P{L}*\\d\\P{L}*$)'),
    answer: compute,
  },
  { when: command(ASKS_FOR_LATER), answer: (_rest, turn) => schedule(turn) },
  { when: new RegExp(`^${REMINDER}`), answer: (rest) => say(`Напоминаю: ${rest}.`) },
  { when: command('вс[её] сразу'), answer: (_rest, turn) => workThrough(turn, EVERYTHING) },
  { when: command('дашборд'), answer: makeDashboard },
  { when: command('столбц\\p{L}*(?= по регионам)'), answer: (_rest, turn) => addRegions(turn) },
  {
    when: command(`записи(?=\\P{L}+(?:${TROUBLE_WORDS.join('|')}))`),
    answer: (rest, { recordTroubles }) => say(recordTroubles.bring(rest)),
  },
  { when: command('(?:пример )?таблиц[ауы]'), answer: () => say(MARKDOWN_SAMPLES.table) },
  { when: command('(?:пример )?кода?'), answer: () => say(MARKDOWN_SAMPLES.code) },
  { when: command('(?:пример )?формул[ауы]'), answer: () => say(MARKDOWN_SAMPLES.formula) },
  { when: command('(?:пример )?схем[ауы]'), answer: () => say(MARKDOWN_SAMPLES.diagram) },
  { when: command('(?:пример )?картин(?:к[ауи]|ок)'), answer: () => say(MARKDOWN_SAMPLES.picture) },
];

/** Plays a language model by plain rules: what it does follows from what the person wrote last. */
export function practiceModel(request: ChatRequest, around: Surroundings): Answer {
  // Has to come before the rules, since the text that asks for a summary is no command of the
  // person.
  const summary = summaryAskedFor(request);
  if (summary) return say(summary);
  const turn = readTurn(request, around);
  for (const { when, answer } of RULES) {
    const match = when.exec(turn.asked);
    // `rest` begins right behind the match, with its space or punctuation: «длинно 500» hands over
    // « 500». Each rule strips or parses that itself.
    if (match) return answer(turn.asked.slice(match.index + match[0].length), turn);
  }
  return say(practiceAnswer(turn.asked, turn.answersBefore));
}

/** The first number, whose thousands may stand apart. */
function numberIn(text: string): number | null {
  // White space between digits is taken as part of the number, so «1 000» is 1000.
  const [digits] = /\d[\d\s]*/.exec(text) ?? [];
  // The test is on the string of digits, so «0» gives 0 and not null, and the defaults that
  // callers add with `??` apply only when there is no number.
  return digits ? Number(digits.replace(/\s/g, '')) : null;
}

/**
 * Takes two requests: the first, without results, yields the call; the next one finds its result
 * and tells it. If the call were made regardless of results, each answer would ask for the tool
 * again. `tell` can be replaced where the result needs other wording, as for a page.
 */
function* callOnce({ offeredTools, results }: Turn, tool: string, args: object, tell = tellResults): Iterable<Piece> {
  if (!offeredTools.has(tool)) yield* say(noSuchTool([tool]));
  else if (results.length === 0) yield { call: { tool, args: JSON.stringify(args) } };
  else yield* say(tell(results));
}

/** People allow a script by what stands in the call itself. */
const EXAMPLE_SCRIPT = JSON.stringify({
  code: 'import bpy\n\nbpy.ops.mesh.primitive_cube_add(size=2)\nprint("ready")',
});

function* callAsSpoken({ asked, offeredTools, results }: Turn): Iterable<Piece> {
  const { calls, together } = readSpokenCalls(asked);
  const unread = calls.find(({ problem }) => problem !== null);
  // One unreadable call stops them all before any is made, so nothing is half done when the person
  // corrects the message.
  if (unread) return yield* say(`Не могу прочитать JSON после \`${unread.tool}\`: ${unread.problem}`);
  // Calls to tools that aren't offered are dropped before counting, as they never get a result. Of
  // three offered calls with one result in, the last two are left.
  const left = calls.filter(({ tool }) => offeredTools.has(tool)).slice(results.length);
  if (left.length > 0) {
    // Calls made together go out in one answer; otherwise one goes out per request, and the next
    // waits for its result.
    for (const { tool, args } of together ? left : left.slice(0, 1)) {
      // A script call without arguments gets the example, so that there is code to show when
      // permission is asked.
      const isScriptMissing = tool === BLENDER_RUN_PYTHON && args === '{}';
      yield { call: { tool, args: isScriptMissing ? EXAMPLE_SCRIPT : args } };
    }
    return;
  }
  // Reached when each offered call has its result, or when none was offered. What came back is
  // told first, then which tools are missing.
  const missing = calls.filter(({ tool }) => !offeredTools.has(tool)).map(({ tool }) => tool);
  const told = [
    ...(results.length > 0 ? [tellResults(results)] : []),
    ...(missing.length > 0 ? [noSuchTool(missing)] : []),
  ];
  yield* say(told.join('\n\n'));
}

const QUESTION = {
  questions: [
    {
      question: 'Каким сделать отчёт?',
      header: 'Отчёт',
      options: [
        { label: 'Коротким', description: 'Одна страница с выводами' },
        { label: 'Подробным', description: 'Выводы, таблицы и расчёты' },
        { label: 'Презентацией', description: 'Пять слайдов для встречи' },
      ],
    },
  ],
};

const STEPS = ['Уточнить, что нужно', 'Собрать черновик', 'Проверить и поправить'];

/** The engine's own tool replaces the whole list. */
function planWith(done: number): Move {
  // `done` counts finished steps and is also the index of the current one. With 1 the list reads
  // completed, in_progress, pending; with 3 no index equals it, so all are completed.
  const status = (step: number) => (step < done ? 'completed' : step === done ? 'in_progress' : 'pending');
  const todos = STEPS.map((content, step) => ({ content, status: status(step), priority: 'medium' }));
  return { tool: 'todowrite', args: { todos } };
}

/**
 * Four moves for three steps: the opening plan with nothing done, then one after each step, the
 * last of which marks the whole list completed.
 */
const PLANNED_WORK: Work = {
  moves: [
    { says: 'Разобью работу на три шага.', ...planWith(0) },
    ...STEPS.map((step, done) => ({ says: `Готово: «${step}».`, ...planWith(done + 1) })),
  ],
  end: 'Все три шага плана выполнены.',
};

/** The engine asks about calls that are the same again and again. */
const KINDS = ['*.md', '*.docx', '*.xlsx', '*.csv', '*.pdf'];

function longWork(seconds: number): Work {
  // The pattern changes with each step and returns to the first at the sixth, so that neighbouring
  // calls differ.
  const look = (_: unknown, step: number): Move => ({
    takesMs: 1000,
    tool: 'glob',
    args: { pattern: KINDS[step % KINDS.length] },
  });
  // One move per second asked for: «работай 10» makes ten, of 1000 ms each.
  return { moves: Array.from({ length: seconds }, look), end: `Поработала ${seconds} с и посмотрела все папки.` };
}

function searches(rest: string): Work {
  // «источники: договор» searches for what follows the punctuation; the bare command falls back to
  // the same word, since a search needs a query.
  const query = rest.replace(/^\P{L}+/u, '') || 'договор';
  return { moves: [{ tool: 'websearch', args: { query } }], end: 'Вот что нашлось. Страницы перечислены под ответом.' };
}

/** All that an answer can be made of without asking the person. */
const EVERYTHING: Work = {
  moves: [
    { says: 'Разобью работу на три шага.', ...planWith(0) },
    { tool: 'list', args: {} },
    { tool: 'glob', args: { pattern: '*.md' } },
    planWith(1),
    {
      says: 'Папки посмотрит помощник.',
      tool: 'task',
      args: { description: 'Посмотреть папки', prompt: 'работай 10', subagent_type: 'general' },
    },
    planWith(2),
    { tool: 'read', args: { filePath: 'нет такого файла.md' } },
    planWith(3),
  ],
  end: 'Готово: **три шага** плана выполнены, не нашёлся только один файл.',
};

/** Each word is the time at which it is written, to measure its way to the screen. */
function* times(words: number): Iterable<Piece> {
  // The clock is read when the piece is asked for. Collecting the pieces before sending them would
  // give nearly equal times and leave nothing to measure.
  for (let written = 0; written < words; written += 1) yield { text: `${Date.now()} ` };
}

function* long(words: number): Iterable<Piece> {
  for (const text of longText(words)) yield { text };
}

function* silence(seconds: number): Iterable<Piece> {
  // The pause is a piece of its own and comes before any text, so the answer begins with silence.
  yield { silentMs: seconds * 1000 };
  yield* say(`Молчание длилось ${seconds} с.`);
}

function* brokenOff(): Iterable<Piece> {
  yield* say('Этот ответ сейчас оборвётся на середине');
  // Comes after some words, so that the break falls within an answer that has already begun.
  yield { breaksOff: true };
}

function* think(): Iterable<Piece> {
  const thoughts =
    'Человек просит подумать. Сначала пойму, что ему важно: быстрый ответ или точный. Точный надёжнее, но дольше. Значит, начну с короткого вывода, а подробности предложу отдельно.';
  // All the reasoning goes out before the first word of the answer, in pieces of their own kind
  // that keep the two apart.
  for (const reasoning of inWords(thoughts)) yield { reasoning };
  yield* say('Мой вывод: **начать с короткого ответа**, а подробности добавить, если они понадобятся.');
}
