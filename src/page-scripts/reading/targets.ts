/*
 * Turns the targets of cursor steps, given as numbers, selectors, marks, texts or points, into
 * marks on elements of the page, and words a Russian line for each step. `resolveTargets` hands
 * the steps one by one to `resolveStep`, which adds to the shared `steps` and `lines` and gives a
 * reason when a step can't be done; the first reason ends the run. On the way a foreign window
 * over the target gets a closing click of its own. Results that are either an element or a string
 * use the string for the reason. `aim` is gathered during a run and read afterwards through
 * `lastAim`.
 */
import { wayClear } from '../../cursor/choreography/scrollers.ts';
import { boxOf, elementAtPoint } from '../../cursor/spirit/box-of.ts';
import type { CursorStep } from '../../shared/cursor-step.ts';
import { ELEMENT_NUMBER } from '../../shared/cursor-step.ts';
import type { ReadingCommands, ResolvedSteps } from '../commands/reading-commands.ts';
import { holds, markedElement } from '../forms/marks.ts';
import { shortText } from '../seeing/clean-text.ts';
import { isInOwnLayer } from '../seeing/own-layer.ts';
import { parentOf, styleOf } from '../seeing/seen-element.ts';
import { kindOf } from './element-kinds.ts';
import { nameOf } from './element-names.ts';
import { elementNumbers, elementOf, peekRef, refOf } from './element-numbers.ts';
import { isOff } from './element-token.ts';
import { leastConsent, windowName, windowOver } from './foreign-windows.ts';
import { hiddenNote } from './hidden-blocks.ts';
import { lookAnew } from './page-sight.ts';
import { ownWindows } from './page-windows.ts';
import { firstLabel, hiddenRootOf, isOnScreen } from './shown-elements.ts';
import { elementByText } from './text-target.ts';

/** What the last steps were aimed at, for the report of what they changed. */
export interface LastAim {
  /**
   * In the order of the steps; those aimed at a point or at nothing add none.
   */
  readonly elements: readonly Element[];
  /** What lay over the last of them. */
  readonly cover: string;
  /** The last of them could not be pressed. */
  readonly isOff: boolean;
}

const NO_AIM: LastAim = { elements: [], cover: '', isOff: false };

/**
 * Replaced as a whole and not changed in place, so an aim that was already handed out stays as it
 * was.
 */
let aim = NO_AIM;

export const lastAim = () => aim;

const VERBS = new Map([
  ['key', 'клавиша'],
  ['click', 'клик'],
  ['type', 'ввод'],
  ['choose', 'выбор'],
  ['slide', 'ползунок'],
  ['hold', 'зажим'],
  ['select', 'выделение'],
  ['drag', 'перетаскивание'],
  ['handoff', 'передано человеку:'],
  ['scroll', 'прокрутка'],
  ['waitFor', 'ожидание'],
]);
/**
 * `key` is missing here because without a target it goes to whatever has the focus.
 */
const NEEDS_TARGET = /^(?:click|type|choose|slide|hold|select|handoff|drag)$/;
/**
 * For other steps nothing is looked for over the target, so no window is closed for them either.
 */
const CAN_BE_COVERED = /^(?:click|type|choose|key|hold)$/;
const SHORT_CHARS = 30;
const LONG_CHARS = 40;

type Fields = Readonly<Record<string, unknown>>;

/**
 * Anything that isn't an object becomes an empty one, so reading a field gives undefined and
 * doesn't throw.
 */
const fieldsOf = (value: unknown): Fields => (typeof value === 'object' && value !== null ? (value as Fields) : {});

/** Gives each target of the steps a mark, or says why the first one that fails can't be reached. */
export function resolveTargets({ steps: given, doc }: ReadingCommands['targets']['arguments']): ResolvedSteps {
  lookAnew();
  aim = NO_AIM;
  // Without a list there is nothing to do, which counts as success with empty results.
  const wanted: readonly CursorStep[] = Array.isArray(given) ? given : [];
  const steps: CursorStep[] = [];
  const lines: (string | null)[] = [];
  // `i` counts the steps that were given. `steps` may be longer than that, as closing clicks are
  // added, and what was resolved before the failure is returned with it.
  const failed = (i: number, why: string): ResolvedSteps => {
    return { steps, lines, error: { i, why: `${verbOf(wanted[i]!)}: ${why}` } };
  };
  // Here it is another element's.
  const strange = doc === undefined || doc === elementNumbers().doc ? -1 : wanted.findIndex(namesNumber);
  // Comes before any step is resolved, so nothing has been marked and both lists are empty.
  if (strange >= 0) return failed(strange, 'номер с другой страницы');
  for (const [i, step] of wanted.entries()) {
    const why = resolveStep(step, steps, lines);
    if (why !== null) return failed(i, why);
  }
  return { steps, lines, error: null };
}

const verbOf = ({ primitive }: CursorStep) => VERBS.get(primitive) ?? primitive;

/** Adds the step with its line; gives the reason when it can't. */
function resolveStep(step: CursorStep, steps: CursorStep[], lines: (string | null)[]): string | null {
  const { primitive } = step;
  // Lets a step through as it is: nothing is looked up or marked, and `aim` doesn't change.
  const pass = (line: string | null) => {
    steps.push(step);
    lines.push(line);
    return null;
  };
  if (!step.target && primitive === 'key') return pass(`клавиша «${paramOf(step, 'key')}»${focusNote()}`);
  if (!step.target && !NEEDS_TARGET.test(primitive)) return pass(null);
  const spec = typeof step.target === 'string' ? textSpec(step.target) : fieldsOf(step.target);
  // A point is taken as given, with no look at what lies there.
  if (isNumber(spec.x)) return pass(`${verbOf(step)} в точку ${spec.x},${String(spec.y)}`);
  if (isNumber(spec.fx)) return pass(`${verbOf(step)} в точку ${spec.fx},${String(spec.fy)}`);

  const element = findTarget(spec);
  if (typeof element === 'string') return element;
  // The fields that served to find the element are dropped, as the mark takes their place; others,
  // such as `anchor`, go on with the step.
  const { text: _text, sel: _sel, ref: _ref, ...kept } = typeof step.target === 'string' ? {} : spec;
  // `cover` and `isOff` start over with each element, since they tell only of the last one.
  aim = { elements: [...aim.elements, element], cover: '', isOff: primitive === 'click' && isOff(element) };

  const cover = CAN_BE_COVERED.test(primitive) ? coverOf(element) : null;
  const over = cover && windowOver(cover);
  // A window that holds the target isn't in its way, and the page's own windows are never closed
  // here.
  if (over && !ownWindows.has(over) && !over.contains(element)) {
    const exit = leastConsent(over);
    if (!exit) {
      aim = { ...aim, cover: shortText(nameOf(cover), SHORT_CHARS) };
      return `цель перекрыта посторонним окном «${windowName(over)}» — кнопки закрыть/отклонить нет, спроси человека`;
    }
    // Must come before the step itself, so that the window is gone when the target is pressed. Its
    // line is added too, which keeps `steps` and `lines` at the same length.
    steps.push({ primitive: 'click', target: { pax: temporaryMark(exit.element, 'x') } });
    lines.push(`✕ закрыто постороннее окно «${windowName(over)}» кнопкой «${shortText(exit.name, SHORT_CHARS)}»`);
  } else if (cover) aim = { ...aim, cover: shortText(nameOf(cover), SHORT_CHARS) };

  steps.push({ ...step, target: { ...kept, pax: markOf(element) } });
  lines.push(lineOf(step, element));
  return null;
}

const isNumber = (value: unknown) => typeof value === 'number';

/**
 * A number may also stand in the `to` parameter, so both places are checked.
 */
const namesNumber = ({ target, params }: CursorStep) =>
  [target, params?.to].some((each) =>
    typeof each === 'string' ? ELEMENT_NUMBER.test(each) : Boolean(fieldsOf(each).ref),
  );

/**
 * `b999` is taken for a number, `#buy` for a selector.
 */
const textSpec = (target: string): Fields => (ELEMENT_NUMBER.test(target) ? { ref: target } : { sel: target });

function paramOf(step: CursorStep, name: string): string {
  const value = fieldsOf(step.params)[name];
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
}

function focusNote(): string {
  const focused = document.activeElement;
  if (!focused || focused === document.body) return '';
  return ` → ${peekRef(focused) ?? `«${shortText(nameOf(focused), SHORT_CHARS)}»`}`;
}

/**
 * The first field that is filled decides, in the order `ref`, `pax`, `sel`, `text`; the rest are
 * ignored.
 */
function findTarget({ ref, pax, sel, text, exact }: Fields): Element | string {
  let element: Element | string | null;
  let hidden: Element | null | undefined;
  if (ref) element = elementOf(String(ref));
  else if (pax) element = markedElement(String(pax)) ?? 'элемент исчез со страницы';
  else if (sel) element = firstMatch(String(sel));
  else if (text) {
    const found = elementByText({ text: String(text), exact: exact !== false });
    element = found?.element ?? `на странице нет «${String(text)}»`;
    hidden = found?.hidden;
  } else element = 'нет цели: клик «в центр» не делаю';
  if (typeof element === 'string') return element;
  // Only a search by text has already told whether the element is hidden; null from it means shown
  // and isn't asked again.
  if (hidden === undefined) hidden = hiddenRootOf(element);
  const label = hidden && firstLabel(element);
  // A hidden field whose first label is shown still passes, as a checkbox drawn by its label
  // would.
  return hidden && !(label && !hiddenRootOf(label)) ? `«${nameOf(element, true)}» ${hiddenNote(hidden)}` : element;
}

function firstMatch(selector: string): Element | string {
  // `querySelector` throws on a selector it can't parse, which is told apart from one that matches
  // nothing.
  try {
    return document.querySelector(selector) ?? `нет элемента ${selector}`;
  } catch {
    return `неверный селектор ${selector}`;
  }
}

/**
 * Never set back, so marks of different runs differ while the page lives.
 */
let marksGiven = 0;

/**
 * A mark that is already there is used again, so several steps at one element share it.
 */
const markOf = (element: Element) =>
  element.getAttribute('data-pax') ?? element.getAttribute('data-pax-tmp') ?? temporaryMark(element, 'r');

function temporaryMark(element: Element, ending: 'r' | 'x'): string {
  marksGiven += 1;
  const mark = `t${marksGiven}${ending}`;
  element.setAttribute('data-pax-tmp', mark);
  return mark;
}

/** What lies over the middle of an element. */
function coverOf(element: Element): Element | null {
  if (!isOnScreen(element)) return null;
  const { left, top, width, height } = boxOf(element);
  const cover = elementAtPoint(left + width / 2, top + height / 2);
  // What is inside the element, such as an icon in a button, or around it doesn't cover it.
  if (!cover || holds(cover, element) || holds(element, cover) || isInOwnLayer(cover)) return null;
  // Pressing a label reaches its field, so the label doesn't count as a cover. Elements that
  // aren't form controls have no `labels`.
  const labels = (element as Partial<HTMLInputElement>).labels ?? [];
  if (Array.from(labels).some((label) => label.contains(cover))) return null;
  // The cursor scrolls it out from under what only takes the edge of the screen.
  return wayClear(element) ? null : cover;
}

/** What the step does, to which numbered element. */
function lineOf(step: CursorStep, element: Element): string {
  const { primitive } = step;
  const object = objectOf(step, element);
  const ref = refAround(element);
  if (ref) return `${verbOf(step)} ${ref} ${object}`;
  if (primitive === 'select') return `${verbOf(step)} ${object}`;
  return `${verbOf(step)} ${primitive === 'click' ? 'по тексту' : 'текст'} ${object} (не кнопка и не ссылка)`;
}

function objectOf(step: CursorStep, element: Element): string {
  const text = shortText(paramOf(step, 'text'), LONG_CHARS);
  switch (step.primitive) {
    case 'key':
      return `«${paramOf(step, 'key')}»`;
    case 'type':
      return `«${text}»`;
    case 'choose':
      return `«${paramOf(step, 'option')}»`;
    case 'slide':
      return `= ${paramOf(step, 'value')}`;
  }
  const name = nameOf(element);
  return step.primitive === 'select' && text ? `«${text}» в «${shortText(name, LONG_CHARS)}»` : `«${name}»`;
}

/**
 * Counts the element itself, so at most four of its ancestors are tried.
 */
const REACH = 5;

/** The number of the element, or of what it is part of. */
function refAround(element: Element): string | null {
  const { body } = element.ownerDocument;
  const hasPointer = (at: Element) => styleOf(at).cursor === 'pointer';
  let at: Element | null = element;
  for (let level = 0; at && at !== body && level < REACH; level += 1) {
    const known = peekRef(at);
    if (known) return known;
    const kind = kindOf(at);
    if (kind) return refOf(at, kind);
    const parent = parentOf(at);
    // The cursor style is inherited, so the number goes to the outermost element that has it: for
    // `<b>` in a clickable card both show a pointer, and the card is numbered. The body doesn't
    // count as such a parent.
    if (hasPointer(at) && !(parent && parent !== body && hasPointer(parent))) return refOf(at, 'b');
    at = parent;
  }
  return null;
}
