/*
 * Writes a page, or the subtree of one ref, as indented lines of roles, names, states and refs.
 * The walk calls `write` for each element, and `write` goes back into the walk for the children,
 * so items are built from the inside out: a child returns strings, breaks or nodes, and its parent
 * decides whether they become its name, its value or lines below it. Refs come from the registry
 * handed in, and targets are gathered along the way. Lines are cut to the requested window only
 * after the whole walk, when its counts are final.
 */
import { isTickable } from '../../../cursor/choreography/field-kinds.ts';
import { pageCorner } from '../../../cursor/spirit/box-of.ts';
import { scrubCards } from '../../../shared/card-numbers.ts';
import type { OutlineRequest, OutlineTarget } from '../../commands/snapshot-request.ts';
import { shortText } from '../../seeing/clean-text.ts';
import type { Reach } from '../../seeing/reach.ts';
import { isSecretField } from '../../seeing/secret-fields.ts';
import { styleOf } from '../../seeing/seen-element.ts';
import { seen } from '../page-sight.ts';
import { isSilent, windowOf, writeLines } from './snapshot-lines.ts';
import { captionOf, isNamedByContent, isWeakName, labelText, nameOf } from './snapshot-names.ts';
import { elementOfRef, frameIdFor, refFor, type SnapshotRefs } from './snapshot-refs.ts';
import { isEditor, isInteractive, roleOf } from './snapshot-roles.ts';
import { ADDRESS_CHARS, NAME_CHARS, quote, squash, TEXT_CHARS } from './snapshot-text.ts';
import {
  BREAK,
  createWalk,
  type SnapshotItem,
  type SnapshotNode,
  survivesHiding,
  topContext,
  type Visit,
  type WalkContext,
} from './snapshot-walk.ts';

export interface PageOutline {
  /**
   * The requested window of the outline, with notes in brackets about what was left out.
   */
  readonly text: string;
  readonly truncated: boolean;
  /**
   * Only there if the request asked for targets.
   */
  readonly targets?: readonly OutlineTarget[];
}

const MOST_NODES = 50_000;
const MOST_DEPTH = 60;
const MOST_OPTIONS = 20;
const BAND_SCREENS = 2;

/** A page as its tree of roles and names; null: there is no such element any more. */
export function outlinePage(options: OutlineRequest, registry: SnapshotRefs): PageOutline | null {
  const targets: OutlineTarget[] = [];
  // Found once before the walk, as it is compared with each target.
  const focused = focusedElement();
  let deep = 0;

  // Names go through this before they are written or handed out as targets; comparisons are made
  // on the raw text.
  const withoutCards = (text: string) => scrubCards(text, options.redacted);

  const write = (visit: Visit): SnapshotItem[] => {
    const { element, style, context, inner, isInvisible } = visit;
    const { verdict } = inner;
    // Some elements are told although they are hidden; an invisible one never gets a role or a
    // ref.
    const isTold = (verdict === 'shown' || survivesHiding(element)) && !isInvisible;
    const role = isTold ? roleOf(element) : null;
    const interactive = isTold && isInteractive(element, role, style.cursor, context.parentCursor);
    // Frames and selects are handled before the depth limit, so they keep their line even at the
    // deepest level.
    if (/^i?frame$/.test(element.localName)) return verdict === 'shown' && !isInvisible ? frameItems(visit) : [];
    if (element.localName === 'select')
      return isInvisible ? [] : [selectNode(element as HTMLSelectElement, visit, role)];
    if (visit.depth >= MOST_DEPTH) {
      deep += 1;
      // The root of a subtree left out gets a ref even if nobody could click it: asked for by that
      // ref, it is read again from depth 0.
      return [nodeOf(element, role ?? 'generic', '', refFor(registry, element, inner.framePrefix))];
    }
    return elementItems(visit, role, interactive);
  };

  const elementItems = (visit: Visit, role: string | null, interactive: boolean): SnapshotItem[] => {
    const { element, style, inner, texts, depth } = visit;
    const isShown = (interactive || role !== null) && inner.verdict !== 'hidden';
    let value = isShown ? fieldValue(element, options.redacted) : null;
    // A textarea's content is told as its value, so its children aren't walked as well.
    let children = element.localName === 'textarea' ? [] : walk.children(element, inner, depth + 1, texts);
    // What is written in an editor becomes its value instead of lines below it. An empty one has
    // no value, even if the field is secret.
    if (isShown && isEditor(element)) {
      const text = textsOf(children);
      const isSecret = text !== '' && isSecretField(element, { cautious: true });
      value = isSecret ? options.redacted : shortText(text, TEXT_CHARS) || null;
      children = [];
    }
    // A silent element loses its value, but the mark that something was redacted stays.
    if (visit.isSilent && value !== options.redacted) value = null;
    // Where the control is drawn, the label's loose text is dropped; nodes inside of the label,
    // perhaps the control itself, stay.
    if (element.localName === 'label' && isDrawn((element as HTMLLabelElement).control))
      children = children.filter((item) => typeof item !== 'string');
    // An element that means nothing by itself gets no line and hands its children up. Breaks
    // around a block keep the texts of two neighbouring ones apart; inline elements let them flow
    // together.
    if (role === null && !interactive)
      return /^(?:inline|contents)/.test(style.display) ? children : [BREAK, ...children, BREAK];

    const visible = textsOf(children);
    // For an element that isn't plainly shown only its label is taken, not its content.
    const whole =
      inner.verdict === 'shown'
        ? nameOf(element, { role, isInteractive: interactive, visible, whisper: textsOf(children, true) })
        : labelText(element);
    const name = withoutCards(whole);
    const ref = interactive ? refFor(registry, element, inner.framePrefix) : null;
    if (ref) addTarget(element, ref, role ?? 'generic', name);
    // A button with the text `Save` and the name `Save` would say it twice, so the loose text
    // goes. If the name comes from elsewhere and differs, the text stays as a line of its own.
    const isSaid = whole !== '' && whole === visible && isNamedByContent(role);
    // Whispers end here: they have gone into the name above and get no line.
    children = children.filter((item) => (typeof item === 'string' ? !isSaid : item === BREAK || 'line' in item));
    // The `href` of a link inside of an SVG is an object, so only a string is written below.
    const address = options.includeUrls && role === 'link' && (element as Partial<HTMLAnchorElement>).href;
    if (typeof address === 'string' && address)
      children = [{ line: `/url: ${quote(address, ADDRESS_CHARS)}`, value: null, children: [] }, ...children];
    // Nothing to say and nothing to point at: only a break is left, so that texts on both sides
    // stay apart. Having no children counts as silent too.
    if (!name && !ref && value === null && role !== 'separator' && children.every(isSilent)) return [BREAK];
    return [{ ...nodeOf(element, role ?? 'generic', name, ref), value, children }];
  };

  const frameItems = ({ element, inner, depth }: Visit): SnapshotItem[] => {
    const frame = element as HTMLIFrameElement;
    // Frames of a pixel or less show nothing to a reader.
    if (frame.clientWidth <= 1 || frame.clientHeight <= 1) return [];
    // The name is used only if there is no `title` at all; an empty one doesn't fall back to it.
    const title = squash(frame.getAttribute('title') ?? frame.getAttribute('name'));
    const head = title ? `iframe ${quote(title)}` : 'iframe';
    const alone = (note: string) => [{ line: `${head} [${note}]`, value: null, children: [] }];
    // Null if the frame's document isn't accessible from here, so only a note about the frame can
    // be written.
    const page = frame.contentDocument;
    if (!page) {
      if (frame.hasAttribute('srcdoc') || frame.hasAttribute('sandbox')) return alone('sandboxed');
      return alone(`cross-origin ${quote(originOf(frame), ADDRESS_CHARS)}`);
    }
    if (!page.body) return alone('not loaded');
    const id = frameIdFor(registry, page);
    const { opacity, scale } = inner.seen;
    // Starts afresh for the inner document, but its refs carry the frame's id, and opacity and
    // scale go on from outside, because a faded or shrunken frame affects everything in it.
    const context: WalkContext = {
      ...topContext(page, bandInside(frame, inner.band)),
      framePrefix: id,
      seen: { ...seen.page(page), opacity, scale },
    };
    // Depth counts on through frames, so nested ones share a single limit.
    const children = depth >= MOST_DEPTH ? [] : walk.children(page.body, context, depth + 1);
    return [{ line: `${head} [frame=${id}]`, value: null, children }];
  };

  const selectNode = (select: HTMLSelectElement, { inner }: Visit, role: string | null): SnapshotNode => {
    const isShown = inner.verdict === 'shown';
    const shown = Array.from(select.options).filter((option) => !option.hidden && styleOf(option).display !== 'none');
    // The options of a secret select would give its choices away, so they aren't listed.
    const isOpen = isShown && !isSecretField(select, { cautious: true });
    // Of 25 options 20 are listed, with a line about 5 more. A choice beyond them still shows in
    // the value of a single select.
    const rest = shown.length - MOST_OPTIONS;
    const listed = shown
      .slice(0, MOST_OPTIONS)
      .map((option) => `option ${quote(withoutCards(squash(option.text)))}${option.selected ? ' [selected]' : ''}`);
    const lines = [...listed, ...(rest > 0 ? [`text: … ${rest} more options`] : [])];
    const name = withoutCards(isShown ? nameOf(select, { role, isInteractive: true }) : labelText(select));
    const ref = refFor(registry, select, inner.framePrefix);
    // A hidden select keeps its line and ref, but isn't offered as a target and tells no value.
    if (inner.verdict !== 'hidden') addTarget(select, ref, role ?? 'combobox', name);
    return {
      ...nodeOf(select, role ?? 'combobox', name, ref),
      value: inner.verdict === 'hidden' ? null : fieldValue(select, options.redacted),
      children: isOpen ? lines.map((line) => ({ line, value: null, children: [] })) : [],
    };
  };

  const addTarget = (element: Element, ref: string, role: string, name: string) => {
    if (!options.targets) return;
    const isWeak = isWeakName(element, name);
    const isField = /^(?:textbox|searchbox|combobox|spinbutton)$/.test(role);
    // Looked for only where a text field's own name is missing or says little.
    const caption = isField && (!name || isWeak) ? captionOf(element) : '';
    targets.push({
      ref,
      role,
      name: shortText(name, NAME_CHARS),
      secret: isSecretField(element, { cautious: true }),
      focused: element === focused && element.localName !== 'body',
      origin: element.ownerDocument.defaultView?.origin.slice(0, ADDRESS_CHARS) ?? 'null',
      ...(isWeak && { weakName: true }),
      ...(caption && { caption }),
    });
  };

  // `write` and its helpers use `walk` before this line, which works because they run only once
  // the walk is started below.
  const walk = createWalk({ mostNodes: MOST_NODES, keepsLines: false, write });
  // Null means no limit: for full mode, for a single ref, and for a page whose viewport has no
  // size. Otherwise a viewport 900 pixels high gives a band from 0 to 1800.
  const band: Reach | null =
    options.mode === 'full' || options.ref !== null || !innerWidth || !innerHeight
      ? null
      : { top: 0, bottom: BAND_SCREENS * innerHeight, left: 0, right: innerWidth };
  let items: SnapshotItem[];
  if (options.ref !== null) {
    const element = elementOfRef(registry, options.ref);
    if (!element) return null;
    // A ref that begins with `f2` lies in that frame, and the prefix must go along so that refs
    // below it match. Without a context the outline is empty, not null.
    const context = walk.contextOf(element, /^f\d+/.exec(options.ref)?.[0] ?? '', null);
    items = context ? walk.visit(element, context, 0) : [];
  } else items = walk.children(document.body ?? document.documentElement, topContext(document, band), 0);

  const { text, cut } = writeLines(items, options.redacted);
  // The notes are added after this cut, so they come on top of `maxChars` and stand in every
  // window.
  const part = windowOf(text, options.offset, options.maxChars);
  // Read only now, as the walk has to be over for the counts to be right.
  const { below, hidden, visited } = walk.counts;
  const notes = [
    band && below > 0
      ? `more content below the snapshot: ${below} blocks past two screens; scroll the page or pass mode "full"`
      : '',
    hidden > 0 ? `${hidden} blocks hidden from view on the page left out` : '',
    cut > 0 ? `${cut} long texts cut at ${TEXT_CHARS} characters; the page text has them in full` : '',
    deep > 0 ? `${deep} subtrees deeper than ${MOST_DEPTH} levels left out; pass their ref to read them` : '',
    visited >= MOST_NODES ? `stopped after ${MOST_NODES} nodes` : '',
  ];
  return {
    text: [part.text, ...notes.filter(Boolean).map((note) => `[${note}]`)].join('\n'),
    truncated: part.truncated,
    ...(options.targets && { targets }),
  };
}

/**
 * Nodes with lines of their own count as empty, so this is just the loose text directly among the
 * items. Whispers are added only on request.
 */
function textsOf(items: readonly SnapshotItem[], withWhispers = false): string {
  const texts = items.map((item) => {
    if (typeof item === 'string') return item;
    return withWhispers && typeof item === 'object' && 'whisper' in item ? item.whisper : '';
  });
  return squash(texts.join(' '));
}

const nodeOf = (element: Element, role: string, name: string, ref: string | null): SnapshotNode => ({
  line: `${role}${name && ` ${quote(name)}`}${flagsOf(element, role)}${ref ? ` [ref=${ref}]` : ''}`,
  value: null,
  children: [],
});

function flagsOf(element: Element, role: string): string {
  const aria = (name: string) => element.getAttribute(`aria-${name}`);
  const { disabled, required } = element as Partial<HTMLInputElement>;
  // The real state of a box to tick goes before `aria-checked`.
  const ticked = tickedState(element) ?? aria('checked');
  // `aria-level` goes before the tag: an `h2` with level 3 is told as 3. A value that isn't one or
  // two digits falls back to the tag.
  const level = /^\d{1,2}$/.exec(aria('level') ?? '')?.[0] ?? /^h([1-6])$/.exec(element.localName)?.[1];
  // `active` is judged by the element's own document, while a target's `focused` means the one
  // innermost element found from the top page.
  const flags = [
    role === 'heading' && level && `level=${level}`,
    ticked === 'true' && 'checked',
    ticked === 'mixed' && 'checked=mixed',
    (disabled || aria('disabled') === 'true') && 'disabled',
    (aria('expanded') === 'true' || element.matches('details[open]')) && 'expanded',
    aria('selected') === 'true' && 'selected',
    aria('pressed') === 'true' && 'pressed',
    (required || aria('required') === 'true') && 'required',
    element === element.ownerDocument.activeElement && element.localName !== 'body' && 'active',
  ];
  return flags.map((flag) => (flag ? ` [${flag}]` : '')).join('');
}

function tickedState(element: Element): string | null {
  if (!isTickable(element)) return null;
  const { checked, indeterminate } = element as HTMLInputElement;
  // A box can be checked and indeterminate at once; then it is mixed.
  return indeterminate ? 'mixed' : String(checked);
}

function fieldValue(element: Element, redacted: string): string | null {
  if (element.localName === 'select') {
    const { multiple, value, selectedOptions } = element as HTMLSelectElement;
    // The marks at the options tell what is chosen in a multiple select.
    if (multiple) return null;
    // An empty secret field gives null, so the mark means that something is filled in.
    if (isSecretField(element, { cautious: true })) return value ? redacted : null;
    return shortText(squash(selectedOptions[0]?.text), NAME_CHARS) || null;
  }
  if (!/^(?:input|textarea)$/.test(element.localName)) return null;
  const { type, value } = element as HTMLInputElement;
  // The values of these types aren't text somebody typed; ticked boxes are told by a flag instead.
  if (!value || /^(?:checkbox|radio|button|submit|reset|image|file|color)$/.test(type)) return null;
  return isSecretField(element, { cautious: true }) ? redacted : shortText(squash(value), TEXT_CHARS);
}

function isDrawn(control: HTMLElement | null): boolean {
  // Called without options, `checkVisibility` doesn't look at `visibility`, hence the second test.
  return !!control && control.checkVisibility() && styleOf(control).visibility === 'visible';
}

function originOf(frame: HTMLIFrameElement): string {
  // A relative address is resolved against the document that holds the frame.
  return URL.canParse(frame.src, frame.baseURI) ? new URL(frame.src, frame.baseURI).origin : 'unknown';
}

/** The band in the pixels of a frame's own viewport. */
function bandInside(frame: HTMLIFrameElement, band: Reach | null): Reach | null {
  if (!band) return null;
  const { x, y } = pageCorner(frame);
  // With a band from 0 to 1600, a frame at y 1000 that is 900 high gets 0 to 600. If it begins
  // below the band, bottom comes out above top and nothing fits between them.
  return {
    top: Math.max(0, band.top - y),
    bottom: Math.min(frame.clientHeight, band.bottom - y),
    left: Math.max(0, band.left - x),
    right: Math.min(frame.clientWidth, band.right - x),
  };
}

/** Also in components and in frames of the same site. */
function focusedElement(): Element | null {
  let focused = document.activeElement;
  for (let level = 0; focused && level < MOST_DEPTH; level += 1) {
    // For focus inside of a component or frame, the outer document names only the host, so each
    // step goes one level in. It ends at a host whose inside can't be reached.
    const inside: Element | null | undefined =
      focused.shadowRoot?.activeElement ?? (focused as Partial<HTMLIFrameElement>).contentDocument?.activeElement;
    if (!inside) break;
    focused = inside;
  }
  return focused;
}
