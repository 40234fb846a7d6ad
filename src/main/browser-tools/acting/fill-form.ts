import { isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import type { BrowserOutcome } from '../../../shared/browser-outcome.ts';
import { ELEMENT_NUMBER } from '../../../shared/cursor-step.ts';
import { cutText } from '../../../shared/cut-text.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { withoutFragment } from '../../../shared/web-address.ts';
import type { PageLink } from '../../browser/agent/page-link.ts';
import { throwIfStopped } from '../../browser/agent/stop-errors.ts';
import { type DescribedItem, markOf } from '../reading/accessible-items.ts';
import { type FormField, itemsOf, riskOf } from '../reading/form-fields.ts';
import { pageChanges } from '../reading/named-changes.ts';
import { newPage, notLoaded, overview } from '../reading/overview.ts';
import { type NumberedField, readFields } from '../reading/page-fields.ts';
import { unlessUnanswered } from '../reading/page-silence.ts';
import { type ActedPage, noteBaseline, stayOnAllowedSites } from './acted-page.ts';
import { type FieldValue, normalText, valueText } from './field-values.ts';
import { fillField } from './fill-field.ts';
import { fieldLabelled } from './find-field.ts';
import { STOPPED_WRITE } from './flow-outcome.ts';
import { PageSilent, performSteps } from './perform-steps.ts';
import { resolveSteps, toldLines } from './run-flow.ts';
import { FieldRefused, reread } from './use-element.ts';

const DEFAULT_SECONDS = 60;
const MAX_SHOWN = 40;
/** A page that draws a field anew puts it where it was. */
const SAME_PLACE_PX = 300;
const FIELD_NUMBER = /^f\d+$/;
/** Anything else is the text of the button. */
const SELECTOR = /^[#.[]/;

interface QueuedField extends NumberedField {
  readonly value: FieldValue;
}

/** What is still to be done of a long form. */
interface Fill {
  /** Of the page. */
  address: string;
  readonly queue: QueuedField[];
  /** What was left to the person from the start, and why, until an answer tells of it. */
  readonly skipped: string[];
  /** How many fields are outlined for them. */
  outlined: number;
  blocks: number;
  /** The button that the person is to press in the end. */
  handoff: LastButton | null;
  readonly seconds: number;
  /** The person has come between, or the page: what they have put there since stands until the model asks to go on. */
  isBrokenOff: boolean;
}

interface LastButton {
  /** As the model calls it. */
  readonly name: string;
  readonly target: unknown;
}

const unfinished = new WeakMap<PageLink, Fill>();

/** The model has looked at the form anew. */
export const forgetFill = (link: PageLink) => unfinished.delete(link);

/** Fills in a form field by field, for as long as one call may take; a later call goes on. */
export async function fillForm(page: ActedPage, args: JsonObject): Promise<BrowserOutcome> {
  const { done, link } = page;
  const address = withoutFragment((await page.place()).address);
  // On another page its values would come into the wrong hands.
  if (unfinished.get(link)?.address !== address) unfinished.delete(link);
  const known = unfinished.get(link);
  const goesOn = !isJsonObject(args.values);
  if (goesOn && !known) {
    done.push('∅ продолжать нечего: начатого заполнения нет');
    return 'nothing-filled';
  }
  const fill =
    goesOn && known ? known : await beginFill(page, args, { address, known: known?.isBrokenOff ? undefined : known });
  if (typeof fill === 'string') return fill;
  const button = buttonIn(args);
  if (button) fill.handoff = await findLastButton(page, button);
  unfinished.set(link, fill);
  const outcome = await fillBlock(page, fill, secondsIn(args) ?? fill.seconds);
  if (fill.queue.length > 0) return outcome;

  unfinished.delete(link);
  const { outlined, handoff } = fill;
  if (outlined > 0) done.push(`⏭ подсвечено для вас: ${outlined}`);
  if (args.quiet !== true) await tellRest(page);
  return handoff ? handOver(page, handoff, outlined) : outcome;
}

const secondsIn = ({ maxSec }: JsonObject) => (typeof maxSec === 'number' && maxSec > 0 ? maxSec : null);

const buttonIn = ({ handoff }: JsonObject) => (typeof handoff === 'string' ? handoff.trim() : '');

/** By its number at once: a page that notes in its address what was chosen counts anew from then on. */
async function findLastButton({ link, numbersFrom }: ActedPage, name: string): Promise<LastButton> {
  if (!ELEMENT_NUMBER.test(name)) return { name, target: SELECTOR.test(name) ? name : { text: name } };
  const steps = [{ primitive: 'handoff', target: name }];
  const found = await link.bridge('targets', { steps, doc: numbersFrom });
  return { name, target: found.steps[0]?.target ?? name };
}

/** The outcome alone where the model means fields that aren't there: then nothing is filled in. */
async function beginFill(
  page: ActedPage,
  args: JsonObject,
  { address, known }: { readonly address: string; readonly known: Fill | undefined },
): Promise<Fill | BrowserOutcome> {
  const { done, link, numbersFrom } = page;
  const values = Object.entries(isJsonObject(args.values) ? args.values : {}) as [string, FieldValue][];
  const refuse = async (outcome: BrowserOutcome, why: string) => {
    done.push(`✗ ${why} — ничего не заполнял`, '—', await overview(page));
    return outcome;
  };
  const isNumbered = ELEMENT_NUMBER.test(buttonIn(args)) || values.some(([key]) => FIELD_NUMBER.test(key));
  const find = async () => {
    const fields = namedFields(await readFields(link), values);
    // Asked last: if another page has come meanwhile, these are its fields.
    return isNumbered && (await link.bridge('docKey', {})).doc !== numbersFrom ? null : fields;
  };
  let wanted = await find();
  const missing = wanted?.find(({ numbered }) => !numbered);
  if (missing && (await clearWayTo(page, missing))) wanted = await find();
  if (!wanted) return refuse('other-page', 'номера с другой страницы');
  const stale = wanted.filter(({ isNumber, numbered }) => isNumber && !numbered).map(({ key }) => key);
  if (stale.length > 0)
    return refuse('no-such-field', `${stale.join(', ')}: такого поля на странице нет (устарел номер?)`);

  await noteBaseline(page);
  const queue: QueuedField[] = [];
  const skipped: string[] = [];
  let outlined = 0;
  for (const { key, value, numbered } of wanted) {
    const risk = numbered && riskOf(numbered.field);
    if (numbered && !risk) {
      queue.push({ ...numbered, value });
      continue;
    }
    skipped.push(numbered ? `${fieldReport(numbered)}: ${risk}` : `${key}: нет поля`);
    if (!numbered) continue;
    outlined += 1;
    await leaveToPerson(link, numbered.field, risk ?? '');
  }
  const named = new Set(queue.flatMap(elementsOf));
  const others = known?.queue.filter((waiting) => !elementsOf(waiting).some((element) => named.has(element))) ?? [];
  return {
    address,
    queue: [...queue, ...others],
    skipped,
    outlined: outlined + (known?.outlined ?? 0),
    blocks: known?.blocks ?? 0,
    handoff: known?.handoff ?? null,
    seconds: secondsIn(args) ?? DEFAULT_SECONDS,
    isBrokenOff: false,
  };
}

const elementsOf = ({ field }: NumberedField) => itemsOf(field).map(({ element }) => element);

interface WantedField {
  readonly key: string;
  readonly value: FieldValue;
  readonly isNumber: boolean;
  readonly numbered: NumberedField | undefined;
}

const namedFields = (
  fields: readonly NumberedField[],
  values: readonly (readonly [key: string, value: FieldValue])[],
): readonly WantedField[] =>
  values.map(([key, value]) => {
    const isNumber = FIELD_NUMBER.test(key);
    const numbered = isNumber ? fields.find(({ id }) => id === key) : fieldLabelled(fields, key, value);
    return { key, value, isNumber, numbered };
  });

/** Under a window that covers the page nothing is a field. True when one was closed. */
async function clearWayTo(page: ActedPage, { key, isNumber }: WantedField): Promise<boolean> {
  const step = { primitive: 'type', target: isNumber ? key : { text: key, exact: false } };
  const { steps, lines } = await page.link.bridge('targets', { steps: [step] });
  const [closing] = lines;
  if (!closing?.startsWith('✕')) return false;
  page.done.push(closing);
  return (await performSteps(page, steps.slice(0, 1))) === 'done';
}

/** Outlines the field, so that the person finds it. */
async function leaveToPerson(link: PageLink, field: FormField, why: string): Promise<void> {
  const ids = itemsOf(field).map(({ element }) => markOf(element));
  await unlessUnanswered(link.bridge('markSkipped', { ids, why }), () => {});
}

async function fillBlock(page: ActedPage, fill: Fill, seconds: number): Promise<BrowserOutcome> {
  const { done, link, signal } = page;
  const { queue } = fill;
  const start = performance.now();
  const took = () => performance.now() - start;
  const filled: string[] = [];
  const refused = fill.skipped.splice(0);
  fill.blocks += 1;
  fill.isBrokenOff = true;
  const place = done.length;
  // After each field: what ends the call early must not take along what was done.
  const report = () => {
    done[place] = [
      `блок ${fill.blocks} · ${(took() / 1000).toFixed(1)}с`,
      ...(filled.length > 0 ? [`✓ ${filled.join(', ')}`] : []),
      ...(refused.length > 0 ? [`⏭ ${refused.join('; ')}`] : []),
      ...(queue.length > 0 ? [`осталось ${queue.length}`] : []),
    ].join(' · ');
  };

  const known = valuesOf(await readFields(link));
  let why: string | null = null;
  for (let tried = 0; ; tried += 1) {
    report();
    throwIfStopped(signal);
    await stayOnAllowedSites(page);
    why = await whyGone(page, fill);
    if (why !== null) {
      done.push(`✗ ${why}${giveUp(fill)}`);
      break;
    }
    const [next] = queue;
    if (!next || (tried > 0 && took() > seconds * 1000)) break;
    const { refusal, picked } = await tryToFill(page, next, known);
    queue.shift();
    if (refusal === null) {
      filled.push(fieldReport(next, picked ?? next.value));
      continue;
    }
    refused.push(`${fieldReport(next)}: ${refusal}`);
    fill.outlined += 1;
    await leaveToPerson(link, next.field, refusal);
  }
  report();
  fill.isBrokenOff = false;
  const others = changedOtherwise(known, valuesOf(await readFields(link)));
  if (others.length > 0) done.push(`↺ сайт сам изменил: ${others.join('; ')}`);
  if (why !== null) return 'broken-off';
  if (filled.length > 0) return 'acted';
  return fill.outlined > 0 ? 'fields-left' : 'nothing-filled';
}

/** Why the form isn't before the person any more, or null. */
async function whyGone({ link, place }: ActedPage, fill: Fill): Promise<string | null> {
  const { address, failure } = await place();
  if (failure !== null) return notLoaded(failure);
  const now = withoutFragment(address);
  const [next] = fill.queue;
  // Many sites note there what was chosen; another page has other elements.
  if (next && now !== fill.address && !(await itemsNow(link, next.field))) return 'страница сменилась';
  fill.address = now;
  return null;
}

/** Nothing of it belongs to what the tab shows now. Tells what wasn't done. */
function giveUp(fill: Fill): string {
  const left = fill.queue.splice(0).length;
  const undone = [
    ...(left > 0 ? [`остальные поля (${left}) не заполнял`] : []),
    ...(fill.handoff ? [`«${fill.handoff.name}» не передал`] : []),
  ];
  fill.outlined = 0;
  fill.handoff = null;
  return undone.length > 0 ? ` — ${undone.join(' и ')}` : '';
}

interface Filled {
  /** Null when the field has taken its value, else why not. */
  readonly refusal: string | null;
  /** What a list of the site calls the value. */
  readonly picked?: string | null;
}

async function tryToFill(page: ActedPage, { field, value }: QueuedField, known: FieldValues): Promise<Filled> {
  try {
    const now = await fieldNow(page.link, field, known);
    if (!now) return { refusal: 'поля больше нет на странице' };
    const filled = await unlessRefused(fillField(page, now, value));
    for (const [element, state] of valuesOfItems(await reread(page.link, itemsOf(now)))) known.set(element, state);
    return filled;
  } catch (error) {
    throwIfStopped(page.signal);
    if (error instanceof PageSilent) throw error;
    return unlessUnanswered(Promise.reject(error), () => ({ refusal: `ошибка: ${messageOf(error)}` }));
  }
}

async function unlessRefused(filling: ReturnType<typeof fillField>): Promise<Filled> {
  try {
    return { refusal: null, picked: await filling };
  } catch (error) {
    if (error instanceof FieldRefused) return { refusal: error.message };
    throw error;
  }
}

/** As it is now; a page may have drawn it anew since it was read. */
async function fieldNow(link: PageLink, field: FormField, known: FieldValues): Promise<FormField | null> {
  const now = await itemsNow(link, field);
  if (now) return 'item' in field ? { ...field, item: now[0]! } : { ...field, options: now };
  const alike = (await readFields(link)).map((each) => each.field).filter(({ kind }) => kind === field.kind);
  const named = alike.find(({ label }) => normalText(label) === normalText(field.label));
  if (named) return named;
  // One that was there before is another field.
  const distance = ({ y }: FormField) => Math.abs(y - field.y);
  const [nearest] = alike
    .filter((each) => itemsOf(each).every(({ element }) => !known.has(element)))
    .sort((one, other) => distance(one) - distance(other));
  return nearest && distance(nearest) < SAME_PLACE_PX ? nearest : null;
}

/** Null when not all of them are in the page any more. */
async function itemsNow(link: PageLink, field: FormField): Promise<readonly DescribedItem[] | null> {
  const now = await reread(link, itemsOf(field));
  return now.length === itemsOf(field).length ? now : null;
}

interface FieldState {
  readonly name: string;
  readonly shown: string;
}

type FieldValues = Map<number, FieldState>;

const valuesOf = (fields: readonly NumberedField[]): FieldValues =>
  valuesOfItems(fields.flatMap(({ field }) => itemsOf(field)));

function valuesOfItems(items: readonly DescribedItem[]): FieldValues {
  return new Map(
    items.map(({ element, name, value, checked, page }) => {
      const held = value || page.value;
      const shown = checked === undefined ? `«${cutText(held, MAX_SHOWN)}»` : checked === 'true' ? '✓' : '✗';
      return [element, { name: name || page.label || page.placeholder || '?', shown }];
    }),
  );
}

/** What has another value than it had, or than the agent gave it. */
function changedOtherwise(before: FieldValues, now: FieldValues): readonly string[] {
  // A page that has loaded again has lost what was typed, and has other elements for the same fields.
  const gone = Array.from(before).filter(([element]) => !now.has(element));
  const goneByName = new Map(gone.map(([, state]) => [state.name, state]));
  return Array.from(now).flatMap(([element, { name, shown }]) => {
    const known = before.get(element) ?? goneByName.get(name);
    return known && known.shown !== shown ? `${cutText(name, 30)} = ${shown}` : [];
  });
}

function fieldReport({ id, field }: NumberedField, value?: FieldValue): string {
  const [first, second] = itemsOf(field);
  const isGroup = 'options' in field && second !== undefined;
  const label = 'options' in field && !second ? first?.name || field.label : field.label;
  const isTold = value !== undefined && field.kind !== 'text';
  return [
    id,
    ...(isGroup && first?.name === label ? [] : [cutText(label, MAX_SHOWN)]),
    ...(isTold ? [`= ${cutText(valueText(value), MAX_SHOWN)}`] : []),
  ].join(' ');
}

async function tellRest(page: ActedPage): Promise<void> {
  const { done, link, hands } = page;
  const isThere = (await page.place()).failure === null;
  const changes = isThere ? await pageChanges(link, { skipValues: true, wait: false }) : null;
  if (!changes) {
    if (await page.isAllowed()) done.push(await newPage(page));
    return;
  }
  done.push(changes.lines.join('\n') || '∅ на странице больше ничего не изменилось');
  if (hands.stoppedWrite) done.push(`⚠ ${STOPPED_WRITE}`);
}

/** The button that sends the form waits for the person from now on. */
async function handOver(page: ActedPage, { target }: LastButton, outlined: number): Promise<BrowserOutcome> {
  const { done } = page;
  const left = outlined > 0 ? ` Подсвеченные поля заполните сами (${outlined}).` : '';
  const step = {
    primitive: 'handoff',
    target,
    params: { message: `Проверьте данные.${left} Нажать может только человек.` },
  };
  const { steps, lines, error } = await resolveSteps(page, [step]);
  const performance = error ? 'missed' : await performSteps(page, steps);
  if (performance === 'handed-over') {
    const told = toldLines(lines).join('\n');
    done.push(`${told} — ждёт решения (исход придёт в следующем ответе; дождаться — watch{until:"человек"})`);
    return 'handed-over';
  }
  const why = error?.why.replace(/^передано человеку:?:? */, '') ?? 'кнопка не найдена';
  done.push(`✗ передача человеку не вышла: ${why} — плашки нет`);
  return 'not-handed-over';
}
