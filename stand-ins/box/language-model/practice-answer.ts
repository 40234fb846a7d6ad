/*
 * Finds the words for the practice model: a reply to a message, a summary of the conversation, and
 * an account of what tools have returned. `practiceAnswer` takes the first of RULES that fits and
 * varies its answer by how many came before. `summaryAskedFor` recognises a request for a summary
 * and builds on the previous one if the messages hold it. The functions for tool results turn them
 * into Markdown, with longer output in a fenced block. Nothing is remembered between calls: counts
 * and earlier summaries come in with the arguments.
 */
import { type ChatRequest, callsOf, textsOf } from './chat-request.ts';
import { type ToolResult, typedText } from './read-turn.ts';

/**
 * `answers` needs at least one text, since `practiceAnswer` takes its index modulo the length.
 * `when` carries no `g` flag, which would make `test` remember its position from one message to
 * the next.
 */
interface Rule {
  readonly when: RegExp;
  /** Taken in turn as the conversation goes on. */
  readonly answers: readonly string[];
}

/** Anywhere in the message. */
const word = (forms: string) => new RegExp(`(?<!\\p{L})(?:${forms})(?!\\p{L})`, 'iu');
/** The whole message, but for a name. */
const phrase = (forms: string) => new RegExp(`^\\P{L}*(?:${forms})(?:\\P{L}+\\p{L}+)?\\P{L}*$`, 'iu');

/**
 * Stands in two answers of RULES below. The words in it are commands that the rules of
 * practice-model.ts match, so a command renamed there has to be renamed here too.
 */
const SHOWS = `- \`таблица\`, \`код\`, \`формула\`, \`схема\`, \`картинка\`: как выглядят такие ответы
- \`дашборд\`: числа и график по таблице продаж, потом \`столбцы по регионам\`; \`дашборд битый\`, \`дашборд с карточкой\`, \`дашборд с ошибкой\`
- \`записи заняты\`, \`слишком велики\`, \`запрещены\`, \`недоступны\`, \`в порядке\`: что отвечает сервер, когда дашборд просит свои записи
- \`план\`: работа по шагам, \`всё сразу\`: план, помощник и неудача, \`спроси\`: вопрос с вариантами, \`подумай\`: ответ с рассуждением
- \`подзадача: работай 10\`: десять секунд работы, порученной помощнику
- «Что на странице?», «Прочитай статью» или «Прочитай статью: туман»: что открыто в браузере рядом
- «Найди фонарь» или «Заполни форму»: ассистент работает на странице рядом, а последнюю кнопку оставляет вам
- «Найди в файлах правила командировок»: ассистент ищет в ваших «Файлах» и читает, если вы разрешите
- «Через час напомни позвонить клиенту» или «Каждое утро проверяй почту»: задачи по расписанию
- «Посчитай 17 × 23»: расчёт на Python в песочнице чата
- \`источники: договор\`: ответ со страницами из интернета
- \`вызови read {"filePath": "заметка.md"}\`: любой инструмент чата
- \`вызови hub_document_status {}\`: что открыто в Word; документы открывает команда \`npm run office\`
- \`вызови browser_site\`, \`browser_irreversible\`, \`library_file\`, \`local_file_upload\`, \`hub_blender_run_python\` или \`hub_spreadsheet_edit_confirmed\`: о чём спрашивают браузер, «Файлы» и офисные программы
- \`длинно 500\`, \`молчи 15\`, \`ошибка 429\`, \`ошибка обрыв\`: терпение и неприятности`;

/**
 * The first match wins, so the order goes from narrow to broad. «Как дела?» has to meet its own
 * rule before the one for any question mark, and the last rule takes whatever has a visible
 * character. A rule placed after that one would never be reached.
 */
const RULES: readonly Rule[] = [
  {
    when: word(
      'кто ты|кто вы|ты кто|вы кто|что ты такое|ты человек|ты робот|ты бот|ты настоящ\\p{L}*|движ\\p{L}+|(?:какая|что за) (?:ты |это )?(?:модель|нейросеть)',
    ),
    answers: [
      `Я **пробная модель** Orvanta. Отвечаю по простым правилам и нужна для того, чтобы программу можно было посмотреть и проверить без сервера организации.\n\nВот что я показываю:\n\n${SHOWS}`,
    ],
  },
  {
    when: word(
      '(?:что|чего) (?:ты |вы )?(?:умее\\p{L}+|може\\p{L}+)|чем (?:ты |вы )?(?:поможе\\p{L}+|може\\p{L}+ помочь)',
    ),
    answers: [
      `Я пробная модель: думать не умею, зато показываю, на что способна программа. Напишите одно из этих слов:\n\n${SHOWS}`,
    ],
  },
  {
    when: phrase('привет(?:ик|ствую)?|здравствуй\\p{L}*|добр\\p{L}+ (?:день|утро|вечер|дня)|салют|хай|hello|hi'),
    answers: [
      'Привет! Я пробная модель: отвечаю по простым правилам и показываю, как работает Orvanta.\n\nНапишите, например, `таблица`, `план` или `спроси`. Всё остальное расскажу, если спросить: «Что ты умеешь?»',
      'И снова здравствуйте! Продолжим начатое или возьмёмся за что-то новое?',
      'Привет! Я на месте. С чего начнём?',
    ],
  },
  {
    when: phrase('(?:большое |огромное )?спасибо(?: большое| огромное)?|благодарю'),
    answers: ['Пожалуйста! Если понадобится что-то ещё, просто напишите.', 'Всегда пожалуйста. Что дальше?'],
  },
  {
    when: word('как (?:твои |ваши )?дела|как (?:ты|вы|жизнь|настроение)(?=\\P{L}*$)'),
    answers: ['Спасибо, всё хорошо. А что сегодня на очереди у вас?'],
  },
  {
    when: phrase('пока|до свидания|до встречи|до завтра'),
    answers: ['До встречи! Хорошего вам дня.'],
  },
  {
    // The engine, once it has made room in the middle of the work.
    when: /^go on with the work/i,
    answers: ['Продолжать нечего: всё, о чём вы просили, я уже показала.'],
  },
  {
    when: /\?\s*$/,
    answers: [
      'Хороший вопрос, и отвечать на него наугад не хочется: я **пробная модель**, знаний настоящей у меня нет.\n\nЗато могу показать, как выглядит `таблица`, `схема` или `план`. Полный список — по вопросу «Что ты умеешь?»',
      'Честно скажу: этого я не знаю. Я пробная модель и отвечаю по простым правилам, а выдуманный ответ только помешал бы делу.',
    ],
  },
  {
    when: /\S/,
    answers: [
      'Понятно: «{topic}».\n\nЧтобы сделать это хорошо, обычно нужны три вещи:\n\n1. для кого результат;\n2. каким он должен быть;\n3. к какому сроку.\n\nСаму работу выполнит настоящая модель. Я **пробная** и показываю, как работает программа: попробуйте `план`, `таблица` или `спроси`.',
      'Записано: «{topic}». Что здесь самое важное? С этого и стоит начать.\n\nНапомню, что я пробная модель: разговор поддержу, а документ напишет настоящая. Что я показываю, расскажу по вопросу «Что ты умеешь?»',
    ],
  },
];

/**
 * Only a message that is empty or all white space gets this, as the last rule matches everything
 * else.
 */
const WITHOUT_TEXT =
  'Файл дошёл, но понять его я не смогу: я пробная модель. Напишите в двух словах, что с ним нужно сделать, и мы продолжим.';

/** What the model says when nothing else was asked of it. */
export function practiceAnswer(question: string, answersBefore: number): string {
  // Callers pass the text as typed, without the additions that `typedText` strips; the patterns
  // anchored at the start or the end depend on that.
  const answers = RULES.find(({ when }) => when.test(question))?.answers;
  if (!answers) return WITHOUT_TEXT;
  // The count covers all earlier answers, not just those of this rule: a greeting after four
  // answers gets 4 % 3 = 1, the second of its three. The replacement is a function so that a `$`
  // in the person's text is taken literally and not as a replacement pattern.
  return answers[answersBefore % answers.length]!.replace('{topic}', () => shortened(question, 70));
}

/** The beginning of a text on one line, cut between words. */
function shortened(text: string, mostChars: number): string {
  // White space goes first, so that the length is measured on the single line that will be shown.
  // Closing dots and exclamation marks go because the result is put in quotation marks; a question
  // mark stays.
  const line = text
    .trim()
    .replace(/\s+/g, ' ')
    .replace(/[.!…]+$/, '');
  // The last word of the cut piece is dropped even if it fits exactly: «один два три» with a limit
  // of 8 is cut to «один два» and becomes «один…». A single word longer than the limit has no
  // space to cut at and is broken in the middle. The ellipsis comes on top of the limit.
  return line.length <= mostChars ? line : `${line.slice(0, mostChars).replace(/\s+\S*$/, '')}…`;
}

/**
 * Tested against the first and the last message only, so a talk that merely mentions a summary
 * somewhere in between isn't taken for such a request.
 */
const ASKED = /\bsummar|\brecord of (?:a|the) conversation/i;
/**
 * Also the mark by which the next summary finds this one. With another heading, a summary already
 * in a conversation would no longer be recognised and its lines would not be carried over.
 */
const HEADING = '## О чём шла речь';
const MOST_LINES = 12;

/** What was said, when the engine asks for it to go on with less; null for every other request. */
export function summaryAskedFor({ messages, tools = [] }: ChatRequest): string | null {
  // Needs at least one message. The model's own messages don't count, or a summary it wrote itself
  // could pass for a request.
  const asking = [messages[0]!, messages.at(-1)!].filter(({ role }) => role !== 'assistant');
  // A request that offers tools is ordinary work, whatever its words.
  if (tools.length > 0 || !asking.some((message) => textsOf(message).some((text) => ASKED.test(text)))) return null;
  const texts = messages.map((message) => textsOf(message).join('\n').trim());
  const before = texts.findLastIndex((text) => text.startsWith(HEADING));
  // Starts after the latest summary, or at the first message when `before` is -1, and leaves out
  // the last message, which is the request itself.
  const said = messages.slice(before + 1, -1);
  // At most one line comes from each message. Calls take precedence over text in the same message,
  // and roles other than the person and the model add nothing.
  const lines = said.flatMap((message) => {
    if (message.role === 'user') return [`- Просьба: «${shortened(typedText(message), 100)}»`];
    const called = callsOf(message).map((call) => `\`${call.function.name}\``);
    if (called.length > 0) return [`- Вызвано: ${called.join(', ')}`];
    return message.role === 'assistant' ? [`- Ответ: «${shortened(textsOf(message).join(' '), 100)}»`] : [];
  });
  const earlier = before < 0 ? [] : texts[before]!.split('\n').slice(1);
  // Older lines fall away first: with ten lines carried over and five new ones, the first three of
  // the old are dropped. The heading isn't counted among the twelve.
  return [HEADING, ...[...earlier, ...lines].slice(-MOST_LINES)].join('\n');
}

/**
 * The end mark must name the same page as the start mark, so a mark for another page inside the
 * text doesn't end it.
 */
const PAGE = /^--- (page \w+) starts ---\n(.*)\n--- \1 ends ---$/ms;

/** What a tool of the browser has seen, without the marks that are meant for a model. */
export const pageIn = (result: ToolResult | undefined) => PAGE.exec(result?.text ?? '')?.[2] ?? '';

export function tellPage(results: readonly ToolResult[]): string {
  // Only the latest result is searched for a page. Without marks, as after a refusal, all results
  // are told in the usual way.
  const page = pageIn(results.at(-1));
  return page ? `Вот что на странице:\n\n${fenced(page)}` : tellResults(results);
}

const MOST_INLINE_CHARS = 200;
const MOST_CHARS = 2000;

/** A sentence for each call: what came back, also when that is a refusal or a failure. */
export const tellResults = (results: readonly ToolResult[]) => results.map(tellResult).join('\n\n');

function tellResult({ tool, text }: ToolResult): string {
  // The checks run from special to general: a helper's Markdown stays unfenced, an empty answer is
  // named as such, a single line of up to 200 characters goes into the sentence, and the rest gets
  // a block.
  const said = text.trim();
  // A helper answers in Markdown, as the model itself does. The last line, by which it can be asked on, isn't for people.
  if (tool === 'task') return `Помощник ответил:\n\n${said.replace(/\s*\(task_id: \S+\)$/, '')}`;
  if (!said) return `\`${tool}\` выполнен, ответ пуст.`;
  if (said.length <= MOST_INLINE_CHARS && !said.includes('\n')) return `\`${tool}\` ответил: «${said}»`;
  return `\`${tool}\` ответил:\n\n${fenced(said)}`;
}

function fenced(text: string): string {
  // Longer than any that stands in the text, or the block would end there.
  const fence = '`'.repeat(Math.max(3, ...[...text.matchAll(/`+/g)].map(([run]) => run.length + 1)));
  // The fence was measured on the whole text, so it is long enough for the shortened one as well.
  // The ellipsis gets a line of its own inside the block.
  const shown = text.length <= MOST_CHARS ? text : `${text.slice(0, MOST_CHARS)}\n…`;
  return `${fence}text\n${shown}\n${fence}`;
}
