/*
 * Words the steps taken in a browser, mostly as a fixed phrase followed by the site the step acted
 * on. `atSite` adds that site to what `fixed` gives, `anElement` first works an element's name
 * into the verbs and then goes through `atSite`, and `navigate` tells moves through the history
 * from opening an address. The table is keyed by a union of names, so the type checker asks for
 * words as soon as a name joins the union.
 */
import {
  BROWSER_COMMANDS,
  BROWSER_FILL,
  BROWSER_FIND,
  BROWSER_FLOW,
  BROWSER_FORM,
  BROWSER_GO,
  BROWSER_KEY,
  BROWSER_LINKS,
  BROWSER_LOOK,
  BROWSER_NAVIGATE,
  BROWSER_READ,
  BROWSER_SCREENSHOT,
  BROWSER_TABLE,
  BROWSER_TABS,
  BROWSER_WATCH,
  type BrowserTool,
} from '../../../../contract/tool-names.ts';
import { facts, firstArgument, fixed, phrased, text } from './phrases.ts';
import type { Describe, Verbs } from './tool-wording.ts';

/**
 * The site is known only with the call, so the phrase is put together inside the inner function.
 * Without a site nothing is added, not even the dot.
 */
const atSite =
  (...[present, past]: Verbs): Describe =>
  (call) => {
    const where = call.site ? ` · ${call.site}` : '';
    return fixed(present + where, past + where)(call);
  };

interface ElementWords {
  /** Arguments that may name the element. */
  readonly named: readonly string[];
  /**
   * Names the element in the facts; with no element found, the fact is left out.
   */
  readonly label: string;
  readonly verbs: Verbs;
  /** Where the verbs don't stand alone. */
  readonly unnamed?: Verbs;
}

const anElement =
  ({ named, label, verbs, unnamed = verbs }: ElementWords): Describe =>
  (call) => {
    // The order of `named` decides: for a search on the page `text` wins over `query`, and a blank
    // `text` is passed over.
    const element = firstArgument(call.args, named);
    // Quoting comes before the site is added, which gives `Ввожу текст в поле «Почта» · ya.ru`.
    // Without an element the tool's `unnamed` verbs stand alone: `Ввожу текст`.
    const { present, past } = phrased(element ? verbs : unnamed, element);
    return { ...atSite(present, past)(call), facts: facts([label, element]) };
  };

/**
 * Keys must be in lower case, as the lookup lowers the argument first.
 */
const MOVES = new Map([
  ['back', atSite('Возвращаюсь на страницу назад', 'Вернулся на страницу назад')],
  ['forward', atSite('Перехожу на страницу вперёд', 'Перешёл на страницу вперёд')],
  ['reload', atSite('Обновляю страницу', 'Обновил страницу')],
]);

/**
 * The `url` argument holds either an address or one of the words in `MOVES`; `BACK` is told as
 * going back, not as opening a page of that name.
 */
const navigate: Describe = (call) => {
  const address = text(call.args, 'url');
  const move = MOVES.get(address?.toLowerCase() ?? '');
  if (move) return move(call);
  // The site is part of the phrase here, so `fixed` is used: `atSite` would tell it twice. The
  // full address goes to `object` and the facts.
  const place = call.site ?? 'страницу';
  return {
    ...fixed(`Открываю ${place}`, `Открыл ${place}`)(call),
    object: address,
    facts: facts(['Адрес', address]),
  };
};

/** Two of them are of older chats. */
export type BrowserStepName = BrowserTool | 'type' | 'form_input';

export const BROWSER_TOOLS: Readonly<Record<BrowserStepName, Describe>> = {
  [BROWSER_NAVIGATE]: navigate,
  [BROWSER_SCREENSHOT]: atSite('Делаю снимок экрана', 'Сделал снимок экрана'),
  [BROWSER_FILL]: atSite('Заполняю форму', 'Заполнил форму'),
  [BROWSER_LOOK]: atSite('Смотрю страницу', 'Посмотрел страницу'),
  [BROWSER_LINKS]: atSite('Смотрю ссылки на странице', 'Посмотрел ссылки на странице'),
  [BROWSER_GO]: atSite('Перехожу по ссылке', 'Перешёл по ссылке'),
  [BROWSER_TABLE]: atSite('Читаю таблицу', 'Прочитал таблицу'),
  [BROWSER_COMMANDS]: atSite('Смотрю команды страницы', 'Посмотрел команды страницы'),
  [BROWSER_WATCH]: atSite('Жду на странице', 'Дождался на странице'),
  [BROWSER_FLOW]: atSite('Работаю на странице', 'Поработал на странице'),
  [BROWSER_FORM]: atSite('Смотрю форму', 'Посмотрел форму'),
  [BROWSER_READ]: atSite('Читаю страницу', 'Прочитал страницу'),
  [BROWSER_TABS]: fixed('Смотрю вкладки', 'Посмотрел вкладки'),
  [BROWSER_FIND]: anElement({
    named: ['text', 'query'],
    label: 'Что искал',
    verbs: ['Ищу на странице', 'Поискал на странице'],
  }),
  type: anElement({
    named: ['element'],
    label: 'Элемент',
    verbs: ['Ввожу текст в поле', 'Ввёл текст в поле'],
    unnamed: ['Ввожу текст', 'Ввёл текст'],
  }),
  form_input: anElement({ named: ['element'], label: 'Элемент', verbs: ['Заполняю поле', 'Заполнил поле'] }),
  [BROWSER_KEY]: anElement({ named: ['key'], label: 'Клавиша', verbs: ['Нажимаю клавишу', 'Нажал клавишу'] }),
};
