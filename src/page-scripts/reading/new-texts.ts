import { boxOf } from '../../cursor/spirit/box-of.ts';
import { holds } from '../forms/marks.ts';
import { cleanText } from '../seeing/clean-text.ts';
import { codesIn } from '../seeing/secret-fields.ts';
import { parentOf } from '../seeing/seen-element.ts';
import { isEditable } from './element-kinds.ts';
import { seen } from './page-sight.ts';
import type { PageState } from './page-state.ts';
import { isBoxOnScreen } from './shown-elements.ts';
import { lastAim } from './targets.ts';

interface NewTexts {
  /** In the order of the document. */
  readonly onScreen: readonly string[];
  readonly elsewhere: readonly string[];
  /** What they have changed of elements that can be pressed and were there before. */
  readonly inside: ReadonlyMap<Element, string>;
}

const MOST = 3;
const MOST_CHARS = 160;
/** A text is told with the little that stands around it: a number alone says nothing. */
const AROUND_CHARS = 60;
const BARE_NUMBER = /^[\d\s.,:%+−-]+$/;

/** Short texts that weren't in the page before, wherever they stood: many sites draw all of it anew. */
export function newTexts(before: PageState, now: PageState, isTold: (element: Element) => boolean): NewTexts {
  const inside = new Map<Element, string>();
  const found = new Map<string, DOMRect>();
  const codes = [...codesIn(document)];
  const { come, gone } = exchanged(before.texts, now.texts);
  const forms = new Set(gone.map(withoutDigits));
  for (const node of come) {
    const parent = parentOf(node);
    if (!parent || isEditable(parent) || isTold(parent)) continue;
    const goesOn = forms.has(withoutDigits(node.data.trim()));
    if (goesOn && isClock(node.data)) continue;
    if (codes.some((code) => holds(code, parent))) continue;
    const pressable = ancestorIn(now.shown, parent);
    if (pressable) {
      if (before.shown.has(pressable)) inside.set(pressable, cleanText(seen.text(node)));
      continue;
    }
    const around = BARE_NUMBER.test(node.data) ? (parent.parentElement ?? parent) : parent;
    // Its change is told as one.
    if (before.counters.has(parent) || before.counters.has(around)) continue;
    const isShort = around.textContent.length <= AROUND_CHARS;
    const text = cleanText(isShort ? seen.read(around).text : seen.text(node));
    if (!text || text.length > MOST_CHARS || found.has(text) || (goesOn && isClock(text))) continue;
    found.set(text, boxOf(around));
  }
  const [aim] = lastAim().elements.slice(-1);
  const aimed = aim?.isConnected ? boxOf(aim).top : 0;
  const texts = Array.from(found, ([text, box]) => ({
    text,
    isOn: isBoxOnScreen(box),
    way: Math.abs(box.top - aimed),
  }));
  const nearest = (isOn: boolean) => {
    const those = texts.filter((each) => each.isOn === isOn);
    const near = new Set(those.toSorted((one, other) => one.way - other.way).slice(0, MOST));
    return those.filter((each) => near.has(each)).map(({ text }) => text);
  };
  return { onScreen: nearest(true), elsewhere: nearest(false), inside };
}

/** What stands in one state and not in the other, as often as it does. */
function exchanged(before: PageState['texts'], now: PageState['texts']) {
  const left = new Map<string, number>();
  for (const [node, text] of before) if (now.get(node) !== text) left.set(text, (left.get(text) ?? 0) + 1);
  const come: Text[] = [];
  for (const [node, text] of now) {
    if (before.get(node) === text) continue;
    const count = left.get(text) ?? 0;
    if (count > 0) left.set(text, count - 1);
    else come.push(node);
  }
  return { come, gone: Array.from(left).flatMap(([text, count]) => (count > 0 ? text : [])) };
}

/** The element itself or the nearest one around it that is among these. */
export function ancestorIn(elements: Pick<ReadonlySet<Element>, 'has'>, element: Element): Element | null {
  let at: Element | null = element;
  while (at && !elements.has(at)) at = parentOf(at);
  return at;
}

const CLOCK = /(?<!\d)\d{1,2}:\d{2}(?!\d)|\d\s*(?:сек\p{L}*|с|sec\p{L}*|s)\.?(?=$|[\s,;)…]*$)|(?:назад|ago)$/iu;

/** Time goes by without anybody's doing. */
export const isClock = (text: string) => CLOCK.test(text.trim());

const withoutDigits = (text: string) => text.replace(/\d+/g, '0');
