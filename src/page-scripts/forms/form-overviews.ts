/*
 * Writes the page as lines of text with each field's tag at the place where the field stands. One
 * walk serves a form and keeps its texts nearly whole; the other serves the whole page, notes for
 * each line whether it is on screen, and thins the lines to a limit of characters. Both ask one
 * record, made anew for each call, which element stands for which fields and which fields are told
 * already. So a field is told once, at the first of its elements that the walk meets, and those
 * left over are listed at the end.
 */
import { cutText } from '../../shared/cut-text.ts';
import { pageWords } from '../../shared/page-words.ts';
import type { FieldSpec } from '../commands/form-commands.ts';
import { cleanText, normalText, shortText } from '../seeing/clean-text.ts';
import { isOwnLayer } from '../seeing/own-layer.ts';
import { codesIn, isSecretField } from '../seeing/secret-fields.ts';
import { childrenOf, parentOf, styleOf } from '../seeing/seen-element.ts';
import { createSeen } from '../seeing/seen-text.ts';
import { controlName } from './field-surroundings.ts';
import { elementsByMark, holds, hostOf } from './marks.ts';
import { isShown } from './texts-around.ts';

/** The fields of a form among the texts that stand there. */
export function outlineForm(fields: readonly FieldSpec[]): string {
  const places = placeFields(fields);
  const [first] = places.elements;
  // When no field has an element there is no place to start from, so the answer is empty and even
  // the unplaced fields go unlisted.
  if (!first) return '';
  const lines: string[] = [];
  let lastText = '';
  const seen = createSeen();
  const codes = Array.from(codesIn(document));
  const isOfCode = (text: string, node: Node) => [...text].length === 1 && codes.some((code) => code.contains(node));
  const walk = (node: Node) => {
    if (node.nodeType === Node.TEXT_NODE) {
      // A text directly under a shadow root has no parent element and is left out here.
      const text = node.parentElement && isShown(node.parentElement) ? cleanText(seen.text(node as Text)) : '';
      // Only the line just before counts as a repeat. A tag clears lastText, so the same words may
      // stand on both sides of a field.
      if (!text || text === lastText || places.isOption(text) || isOfCode(text, node)) return;
      // Texts of up to 160 characters stay whole; one of 161 becomes 157 and an ellipsis.
      lines.push(pageWords(text.length > 160 ? `${cutText(text, 157)}…` : text));
      lastText = text;
    } else if (node.nodeType === Node.ELEMENT_NODE) {
      const element = node as Element;
      if (/^(?:script|style|svg|noscript|template)$/.test(element.localName) || isOwnLayer(element)) return;
      const specs = places.at(element);
      // An element that stands for a field isn't entered, so a button's own caption doesn't appear
      // beside its tag.
      if (specs) {
        for (const { tag } of places.takeNew(specs)) {
          lines.push(`  [${tag}]`);
          lastText = '';
        }
      } else for (const child of readableIn(element)) walk(child);
    }
  };
  walk(formAround(first, places.elements));
  for (const { tag } of places.takeNew(fields)) lines.push(`  [${tag}]   (вне формы)`);
  return lines.join('\n');
}

/** None for what a person has typed in: only the fields' own lines tell of that. */
function readableIn(element: Element): Iterable<Node> {
  if (element.localName === 'textarea' || isSecretField(element, { cautious: true })) return [];
  return childrenOf(element);
}

/**
 * The form around the first field serves if it holds all the others; otherwise the climb starts
 * again from the field itself and stops at the nearest ancestor that does. A lone field outside of
 * a form is its own root, so its outline is just its tag.
 */
function formAround(first: Element, all: readonly Element[]): Element {
  const holdsAll = (box: Element) => all.every((element) => holds(box, element));
  let root = first.closest('form') ?? first;
  if (holdsAll(root)) return root;
  root = first;
  for (let parent = parentOf(root); parent && !holdsAll(root); parent = parentOf(root)) root = parent;
  return root;
}

/** Finds where the fields of the main process stand in the page. */
function placeFields(fields: readonly FieldSpec[]) {
  const marked = elementsByMark();
  // Fields of one frame stand where the frame does.
  const places = new Map<Element, FieldSpec[]>();
  for (const field of fields)
    for (const mark of field.paxes) {
      const element = marked.get(mark);
      const host = element && hostOf(element);
      // A field of several marks may stand at several elements, and marks without an element are
      // passed over.
      if (host) places.set(host, [...(places.get(host) ?? []), field]);
    }
  // One set for all fields: a text that equals a choice of any of them is left out wherever it
  // stands.
  const options = new Set(fields.flatMap(({ opts }) => opts ?? []).map(normalText));
  const told = new Set<FieldSpec>();
  return {
    elements: [...places.keys()],
    at: (element: Element): readonly FieldSpec[] | undefined => places.get(element),
    isOption: (text: string) => options.has(normalText(text)),
    /** Those which no line tells yet. */
    takeNew(wanted: readonly FieldSpec[]): FieldSpec[] {
      // The set matters when two marks of one field lie in the same frame: the field is then
      // listed twice for that frame, and told is only updated after the filter.
      const fresh = [...new Set(wanted)].filter((field) => !told.has(field));
      for (const field of fresh) told.add(field);
      return fresh;
    },
  };
}

const MAP_CHARS = 2500;

interface MapLine {
  readonly text: string;
  readonly inView: boolean;
  readonly interactive: boolean;
}

/** The whole page in few lines, with the fields in their places. What is far off the screen goes first. */
export function mapPage(fields: readonly FieldSpec[], max = 0): string {
  // Zero stands for no limit given, and falls back to 2500.
  const limit = max || MAP_CHARS;
  const all = pageLines(fields);
  // Counts a line break after every line, the last one too.
  const sizeOf = (lines: readonly MapLine[]) => lines.reduce((size, { text }) => size + text.length + 1, 0);
  let kept = all;
  // Plain texts off the screen go first, then the links, buttons and fields there. Lines in view
  // are never dropped, only cut at the end if they alone exceed the limit.
  if (sizeOf(kept) > limit) kept = kept.filter(({ inView, interactive }) => inView || interactive);
  if (sizeOf(kept) > limit) kept = kept.filter(({ inView }) => inView);

  const text = kept.map((line) => line.text).join('\n');
  const dropped = all.length - kept.length;
  if (text.length > limit) return `${cutText(text, limit)}\n… обрезано (вся страница — study)`;
  return dropped ? `${text}\n… ещё ${dropped} строк вне экрана (вся страница — study)` : text;
}

/**
 * Frames are skipped before their fields are looked up, so here these come in the closing lines,
 * while the outline shows them where the frame stands.
 */
const SKIPPED = /^(?:script|style|svg|noscript|template|iframe|canvas)$/;
const BUTTON_LIKE =
  'button, [role="button"], [role="tab"], [role="menuitem"], [role="link"], summary, input[type="submit"], input[type="button"], input[type="reset"]';

function pageLines(fields: readonly FieldSpec[]): MapLine[] {
  const places = placeFields(fields);
  const seen = createSeen();
  const lines: MapLine[] = [];
  let lastText = '';
  const add = (text: string, element: Element, interactive: boolean) => {
    const { top, bottom } = element.getBoundingClientRect();
    // Partly visible is enough, and only the vertical position counts.
    lines.push({ text, inView: bottom > 0 && top < innerHeight, interactive });
  };
  const walk = (node: Node) => {
    if (node.nodeType === Node.TEXT_NODE) {
      const text = shortText(seen.text(node as Text), 80);
      const parent = node.parentElement;
      if (!parent || !text || text === lastText || places.isOption(text)) return;
      add(text, parent, false);
      lastText = text;
    } else if (node.nodeType === Node.ELEMENT_NODE) walkElement(node as Element);
  };
  const walkElement = (element: Element) => {
    if (SKIPPED.test(element.localName) || isOwnLayer(element)) return;
    const specs = places.at(element);
    // Asked before isShown, so that a field which its page draws as invisible is still told.
    if (specs) {
      for (const { tag } of places.takeNew(specs)) add(`[${tag}]`, element, true);
      lastText = '';
      return;
    }
    // An element with display: contents has no box of its own and would fail the size check,
    // though its children may be seen. For others a failed check drops all that they hold.
    if (element !== document.body && styleOf(element).display !== 'contents' && !isShown(element)) return;
    const line = lineOf(element);
    if (line) {
      if (line.text) add(line.text, element, line.interactive);
      // What a heading, link or button holds isn't walked, so a field inside of it comes in the
      // closing lines. Its name becomes lastText, which drops an equal text right after it.
      lastText = line.name;
    } else for (const child of readableIn(element)) walk(child);
  };
  if (document.body) walk(document.body);
  for (const { tag } of places.takeNew(fields))
    lines.push({ text: `[${tag}]  (в окне или фрейме)`, inView: true, interactive: true });
  return lines;
}

/** Null: what the element holds speaks for itself. */
function lineOf(element: Element): { name: string; text: string; interactive: boolean } | null {
  if (/^h[1-6]$/.test(element.localName)) {
    const name = controlName(element, 60);
    // An empty name leaves the text empty, and then no line is added; a nameless button still gets
    // one.
    return { name, text: name && `# ${name}`, interactive: false };
  }
  const kind = element.matches('a[href]') ? 'ссылка' : element.matches(BUTTON_LIKE) ? 'кнопка' : null;
  if (!kind) return null;
  const name = controlName(element, 60);
  return { name, text: `[${kind} «${name}»]`, interactive: true };
}
