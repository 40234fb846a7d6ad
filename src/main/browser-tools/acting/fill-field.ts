import type { CursorStep, StepParams } from '../../../shared/cursor-step.ts';
import type { PageLink } from '../../browser/agent/page-link.ts';
import { pause } from '../../time/clock.ts';
import { type DescribedItem, markOf } from '../reading/accessible-items.ts';
import { type AwaitsAnswer, noteRequests } from '../reading/awaited-changes.ts';
import type { FormField } from '../reading/form-fields.ts';
import { readFields } from '../reading/page-fields.ts';
import { type ActedPage, arriveOnPage } from './acted-page.ts';
import { chooseFromOpened, isTyped, readOpened } from './choose-opened.ts';
import { bestOption, type FieldValue, regionalNumber, showsValue, valueText, yesOrNo } from './field-values.ts';
import { FieldRefused, reread, useElement } from './use-element.ts';

const PLAIN = { isPlain: true };
/** Some sites ask their server before they show a tick. */
const MOST_LOOKS = 4;
const LOOK_AGAIN_MS = 200;
/** Sites ask for suggestions once the person seems to have ended. */
const TYPING_ENDS_MS = 450;
const MOST_SUGGESTING_MS = 2500;
const SUGGESTED_MS = 150;
/** Where people write what a site knows better. */
const KNOWN_TO_SITES =
  /адрес|город|улиц|населённ|населенн|регион|област|откуда|куда|станци|аэропорт|организац|банк|address|city|street/i;
const LOADED_ANEW = 'страница загрузилась заново, и введённого на ней нет';
const RUSSIAN_DATE = /^(\d{1,2})\.(\d{1,2})\.(\d{4})$/;

type SingleField = Extract<FormField, { readonly item: DescribedItem }>;
type OptionGroup = Exclude<FormField, SingleField>;

/**
 * Sets one field as a person would, and looks whether it has taken the value; fails with `FieldRefused`. Gives what the
 * site calls the value, where it was picked from a list.
 */
export async function fillField(page: ActedPage, field: FormField, value: FieldValue): Promise<string | null> {
  if (!('options' in field)) return fillSingle(page, field, value);
  await chooseOptions(page, field, value);
  return null;
}

async function chooseOptions(page: ActedPage, { kind, options }: OptionGroup, value: FieldValue): Promise<void> {
  for (const { option, on } of wantedOptions(kind, options, value)) {
    const before = await readOpened(page.link);
    const isSet = isOn(option) === on || (await press(page, option, on));
    // It may ask whether that is meant: then a second press would be one too many.
    const { dialog } = await readOpened(page.link, before);
    if (dialog) {
      await page.hands.press('Escape');
      await page.link.bridge('settle', {});
      throw new FieldRefused(`открыло окно «${dialog.name}»`);
    }
    if (!isSet && !(await press(page, option, on, { dom: true })))
      throw new FieldRefused(`не ${on ? 'отмечается' : 'снимается'} «${option.name}»`);
  }
}

/** False: it shows the other state. What tells nothing of its state, or has gone, can't be checked. */
async function press(page: ActedPage, option: DescribedItem, on: boolean, params: StepParams = {}): Promise<boolean> {
  await useElement(page, markOf(option.element), { primitive: 'click', params }, PLAIN);
  for (let looks = 0; looks < MOST_LOOKS; looks += 1) {
    const [now] = await reread(page.link, [option]);
    if (!now || isOn(now) !== !on) return true;
    await pause(LOOK_AGAIN_MS, page.signal);
  }
  return false;
}

interface WantedOption {
  readonly option: DescribedItem;
  readonly on: boolean;
}

function wantedOptions(
  kind: OptionGroup['kind'],
  options: readonly DescribedItem[],
  value: FieldValue,
): readonly WantedOption[] {
  if (valueText(value).trim() === '') throw new FieldRefused('пустое значение ничего не выбирает');
  const [only] = options;
  const answer = yesOrNo(value);
  if (only && options.length === 1 && answer !== null && kind !== 'radio') return [{ option: only, on: answer }];
  const texts =
    typeof value === 'object' ? value : kind === 'check' ? valueText(value).split(/\s*,\s*/) : [valueText(value)];
  return texts.map((text) => {
    const option = bestOption(options, text);
    if (!option) throw new FieldRefused(`нет варианта «${text}»`);
    return { option, on: true };
  });
}

/** Null where nothing tells. */
function isOn({ checked, pressed }: DescribedItem): boolean | null {
  const state = checked ?? pressed;
  return state === undefined ? null : state === 'true';
}

async function fillSingle(page: ActedPage, field: SingleField, value: FieldValue): Promise<string | null> {
  const { link } = page;
  const { item, kind } = field;
  const mark = markOf(item.element);
  const text = typedText(item, value);
  const held = item.value || item.page.value;
  const wasTyped = isTyped(field);
  if (kind === 'popup' && text.trim() === '') throw new FieldRefused('пустое значение ничего не выбирает');
  const { navigations } = link;
  const type = (typed: string, clear: boolean): CursorStep => ({ primitive: 'type', params: { text: typed, clear } });
  if (wasTyped && !item.page.inView) await useElement(page, mark, { primitive: 'reveal' }, PLAIN);
  const before = await readOpened(link, undefined, field);
  const awaitsAnswer = await noteRequests(link);

  if (kind === 'select') await useElement(page, mark, { primitive: 'choose', params: { option: text } }, PLAIN);
  else if (kind === 'slider') await useElement(page, mark, { primitive: 'slide', params: { value: text } }, PLAIN);
  else if (wasTyped) {
    await useElement(page, mark, type(text, held !== ''), { isPlain: kind === 'text' });
    await untilSuggested(page, field, awaitsAnswer);
  } else await useElement(page, mark, { primitive: 'click' });
  const picked = kind === 'select' || kind === 'slider' ? null : await chooseFromOpened(page, field, text, before);

  const look = async () => {
    const hasLeft = wasTyped && link.navigations !== navigations;
    // The old page shows the text until it goes.
    if (hasLeft && link.isLoading) await arriveOnPage(page);
    const [now] = await reread(link, [item]);
    return now || !hasLeft ? now : loadedAnew(link, field);
  };
  let now = await look();
  if (await hasTaken(page, field, now, text)) return picked;
  if (picked !== null && (await hasTaken(page, { ...field, kind: 'combo' }, now, picked))) return picked;
  if (wasTyped && link.navigations !== navigations) throw new FieldRefused(LOADED_ANEW);
  // Masks put their country's code before whatever is typed.
  const regional = wasTyped ? regionalNumber(text) : null;
  if (regional) {
    await useElement(page, mark, type(regional, true), PLAIN);
    now = await look();
    if (await hasTaken(page, field, now, regional)) return null;
  }
  if (wasTyped && item.page.tag !== 'input' && item.page.tag !== 'textarea') {
    // Some editors are ready only after the first press.
    await useElement(page, mark, { primitive: 'click' }, PLAIN);
    await useElement(page, mark, type(text, false), PLAIN);
    now = await look();
    if (await hasTaken(page, field, now, text)) return null;
  }
  if (wasTyped) await useElement(page, mark, type(held, true), PLAIN);
  throw new FieldRefused(`не принял (${now?.value || now?.page.value || 'пусто'})`);
}

async function untilSuggested({ signal }: ActedPage, { item, label }: SingleField, awaitsAnswer: AwaitsAnswer) {
  const { placeholder, ac } = item.page;
  const mayBe = Boolean(item.popup || item.expanded || ac === 'off') || KNOWN_TO_SITES.test(`${label} ${placeholder}`);
  if (mayBe) await pause(TYPING_ENDS_MS, signal);
  if (!awaitsAnswer()) return;
  const until = performance.now() + MOST_SUGGESTING_MS;
  while (awaitsAnswer() && performance.now() < until && !signal.aborted) await pause(LOOK_AGAIN_MS, signal);
  await pause(SUGGESTED_MS, signal);
}

/** The same field of the page that has come in place of the one where it was typed. */
async function loadedAnew(link: PageLink, { kind, label }: SingleField): Promise<DescribedItem> {
  const fields = (await readFields(link)).map(({ field }) => field);
  const same = fields.find((each) => each.kind === kind && each.label === label);
  if (same && 'item' in same) return same.item;
  throw new FieldRefused(LOADED_ANEW);
}

/** A field for dates takes them in one form only, whatever it shows. */
function typedText({ page }: DescribedItem, value: FieldValue): string {
  const text = valueText(value);
  const [, day = '', month = '', year = ''] = (page.type === 'date' && RUSSIAN_DATE.exec(text.trim())) || [];
  return year ? `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}` : text;
}

async function hasTaken(
  { link }: ActedPage,
  { kind, item }: SingleField,
  now: DescribedItem | undefined,
  text: string,
): Promise<boolean> {
  // It went with its choice, as the fields of many sites do.
  if (!now || now.page.secret) return true;
  const { value, page } = now;
  const shown = [value, page.value, ...(page.tag === 'select' ? [] : [page.text])];
  if (text === '') return shown.every((each) => each === '');
  if (shown.some((each) => each !== '' && showsValue(each, text))) return true;
  if (kind === 'text') return false;
  if (kind === 'slider' && (text === 'min' || text === 'max')) return page.value === page[text];
  return link.bridge('shownNear', { pax: markOf(item.element), val: text });
}
