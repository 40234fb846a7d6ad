import type { CursorStep, StepParams } from '../../../shared/cursor-step.ts';
import { pause } from '../../time/clock.ts';
import { type DescribedItem, markOf } from '../reading/accessible-items.ts';
import type { FormField } from '../reading/form-fields.ts';
import type { ActedPage } from './acted-page.ts';
import { chooseFromOpened, readOpened } from './choose-opened.ts';
import { bestOption, type FieldValue, showsValue, valueText, yesOrNo } from './field-values.ts';
import { FieldRefused, reread, useElement } from './use-element.ts';

const PLAIN = { isPlain: true };
/** Some sites ask their server before they show a tick. */
const MOST_LOOKS = 4;
const LOOK_AGAIN_MS = 200;
const RUSSIAN_DATE = /^(\d{1,2})\.(\d{1,2})\.(\d{4})$/;

type SingleField = Extract<FormField, { readonly item: DescribedItem }>;
type OptionGroup = Exclude<FormField, SingleField>;

/** Sets one field as a person would, and looks whether it has taken the value; fails with `FieldRefused`. */
export async function fillField(page: ActedPage, field: FormField, value: FieldValue): Promise<void> {
  if ('options' in field) await chooseOptions(page, field, value);
  else await fillSingle(page, field, value);
}

async function chooseOptions(page: ActedPage, { kind, options }: OptionGroup, value: FieldValue): Promise<void> {
  for (const { option, on } of wantedOptions(kind, options, value)) {
    const before = await readOpened(page.link);
    if (isOn(option) !== on && !(await press(page, option, on)) && !(await press(page, option, on, { dom: true }))) {
      throw new FieldRefused(`не ${on ? 'отмечается' : 'снимается'} «${option.name}»`);
    }
    const { dialog } = await readOpened(page.link, before);
    if (!dialog) continue;
    await page.hands.press('Escape');
    throw new FieldRefused(`открыло окно «${dialog.name}»`);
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

async function fillSingle(page: ActedPage, field: SingleField, value: FieldValue): Promise<void> {
  const { link } = page;
  const { item, kind } = field;
  const mark = markOf(item.element);
  const text = typedText(item, value);
  const held = item.value || item.page.value;
  const isTyped = kind === 'text' || kind === 'combo';
  const type = (typed: string, clear: boolean): CursorStep => ({ primitive: 'type', params: { text: typed, clear } });
  const before = await readOpened(link);

  if (kind === 'select') await useElement(page, mark, { primitive: 'choose', params: { option: text } }, PLAIN);
  else if (kind === 'slider') await useElement(page, mark, { primitive: 'slide', params: { value: text } }, PLAIN);
  else if (isTyped) await useElement(page, mark, type(text, held !== ''), { isPlain: kind === 'text' });
  else await useElement(page, mark, { primitive: 'click' });
  if (kind !== 'select' && kind !== 'slider') await chooseFromOpened(page, field, text, before);

  const look = async () => (await reread(link, [item]))[0];
  let now = await look();
  if (await hasTaken(page, field, now, text)) return;
  if (isTyped && item.page.tag !== 'input' && item.page.tag !== 'textarea') {
    // Some editors are ready only after the first press.
    await useElement(page, mark, { primitive: 'click' }, PLAIN);
    await useElement(page, mark, type(text, false), PLAIN);
    now = await look();
    if (await hasTaken(page, field, now, text)) return;
  }
  if (isTyped) await useElement(page, mark, type(held, true), PLAIN);
  throw new FieldRefused(`не принял (${now?.value || now?.page.value || 'пусто'})`);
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
  if (text === '' ? shown.every((each) => each === '') : shown.some((each) => each !== '' && showsValue(each, text))) {
    return true;
  }
  if (kind === 'text') return false;
  if (kind === 'slider' && (text === 'min' || text === 'max')) return page.value === page[text];
  return link.bridge('shownNear', { pax: markOf(item.element), val: text });
}
