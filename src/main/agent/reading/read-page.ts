/*
 * Maps the name of each reading tool to a function that turns a page and the model's arguments
 * into text for the model. Most of the work is done by the page's scripts through the bridge,
 * while form fields and click listeners are first read through the browser and handed to them.
 * Arguments pass through small filters by type, so a value of the wrong type counts as not given.
 */
import { isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import {
  BROWSER_COMMANDS,
  BROWSER_FIND,
  BROWSER_FORM,
  BROWSER_LINKS,
  BROWSER_LOOK,
  BROWSER_READ,
  BROWSER_TABLE,
  BROWSER_WATCH,
} from '../../../contract/tool-names.ts';
import { fieldLine } from './form-fields.ts';
import { markClickables } from './mark-clickables.ts';
import { overview, type WatchedPage } from './overview.ts';
import { readFields, specsOf } from './page-fields.ts';
import { unlessUnanswered } from './page-silence.ts';
import { watchPage } from './watch-page.ts';
import { UNTIL_PERSON, watchPerson } from './watch-person.ts';

interface PageBeingRead extends WatchedPage {
  readonly tabId: string;
}

/** What each reading tool tells of a page. The arguments are the model's own: what is of no use among them is left out. */
export const PAGE_READINGS: Readonly<Record<string, (page: PageBeingRead, args: JsonObject) => Promise<string>>> = {
  async [BROWSER_LOOK](page, { max }) {
    const seen = await overview(page.spirit, page.signal, typeof max === 'number' ? max : undefined);
    // Asked after the overview, which first waits for the page's scripts, so title and address are
    // as fresh as the text below them.
    const { title, address } = await page.place();
    return `вкладка ${page.tabId} · ${title}\n${address}\n${seen}`;
  },
  async [BROWSER_LINKS]({ spirit }, args) {
    // Has to come before the links are read, or the scripts would not know of elements that only a
    // listener makes clickable.
    await markClickables(spirit);
    return spirit.bridge('links', textsIn(args, 'area', 'goal'));
  },
  async [BROWSER_FIND]({ spirit }, args) {
    const wanted = textsIn(args, 'text', 'kind');
    const found = await spirit.bridge('find', wanted);
    // The fields take many calls to the browser, so they are read only if the first search says
    // that it needs them.
    if (!found.needFields) return found.text;
    return (await spirit.bridge('find', { ...wanted, fields: specsOf(await readFields(spirit)) })).text;
  },
  [BROWSER_READ]: ({ spirit }, args) =>
    spirit.bridge('read', { ...textsIn(args, 'section', 'goal'), ...numbersIn(args, 'from') }),
  [BROWSER_TABLE]: ({ spirit }, args) =>
    spirit.bridge('table', { ...textsIn(args, 'n', 'as'), ...numbersIn(args, 'from', 'rows') }),
  [BROWSER_COMMANDS]: async ({ spirit }) => (await spirit.bridge('commands', {})).text,
  [BROWSER_WATCH]: (page, { until, sec }) =>
    until === UNTIL_PERSON ? watchPerson(page, sec) : watchPage(page, readUntil(until)),
  async [BROWSER_FORM]({ spirit }) {
    // Fields inside frames are dropped first, so a page that has no others is told to have none.
    const fields = (await readFields(spirit)).filter(({ field }) => !field.inPageFrame);
    if (fields.length === 0) return '∅ полей на странице нет';
    const drawn = spirit.bridge('outline', { fields: specsOf(fields) });
    // If the outline gets no answer, the fields already read are listed one to a line.
    const form = await unlessUnanswered(drawn, () => fields.map(({ id, field }) => fieldLine(field, id)).join('\n'));
    // The first field that lies in a dialog gives the name for the warning.
    const dialog = fields.find(({ field }) => field.dialog !== null)?.field.dialog;
    return dialog ? `⚠ окно «${dialog}»\n${form}` : form;
  },
};

/**
 * Keeps a non-empty string or the text of an object: `{ text: 'Готово', x: 1 }` becomes `{ text:
 * 'Готово' }`. Anything else gives undefined, which means any change.
 */
function readUntil(until: unknown) {
  if (typeof until === 'string' && until !== '') return until;
  return isJsonObject(until) && typeof until.text === 'string' ? { text: until.text } : undefined;
}

const textsIn = <Name extends string>(args: JsonObject, ...names: readonly Name[]) =>
  ofKind<Name, string>(args, names, 'string');

const numbersIn = <Name extends string>(args: JsonObject, ...names: readonly Name[]) =>
  ofKind<Name, number>(args, names, 'number');

/**
 * From `{ from: 10, rows: '5' }`, asked for numbers, only `from` is left. The cast restores the
 * names that `Object.fromEntries` loses.
 */
function ofKind<Name extends string, Value>(args: JsonObject, names: readonly Name[], kind: 'string' | 'number') {
  const given = names.filter((name) => typeof args[name] === kind).map((name) => [name, args[name]]);
  return Object.fromEntries(given) as { readonly [Each in Name]?: Value };
}
