/*
 * Notices when a select, a date, time or colour input, or an input with suggestions offers its
 * choices, and tells their content and place so that they can be shown elsewhere. Trusted presses
 * lead straight to show for most selects; what has opened otherwise is looked for a task later by
 * findOpened, which closes Chromium's popup first. The variables shown and lastId stand for the
 * one control that is out, and choose heeds an answer only while they still match. Scrolling,
 * resizing or leaving the page withdraws it.
 */
import type { FrameNews } from '../../messages/frame-news.ts';
import type { ViewBox, WebControl } from '../../messages/web-view.ts';
import { afterPage } from '../after-page.ts';
import { focusedElement } from './watch-caret.ts';

const OPEN = 'select:open, input:open';
const PICKERS = ['date', 'time', 'datetime-local', 'month', 'week', 'color'] as const;
const MOST_OPTIONS = 5000;
const MOST_SUGGESTIONS = 200;

type Field = HTMLSelectElement | HTMLInputElement;
type WithoutId<Control> = Control extends WebControl ? Omit<Control, 'id'> : never;
type FieldControl = WithoutId<WebControl>;

export interface DrawnFields {
  /** What the person chose in the control with this id, if that was told last. Null leaves it as it is. */
  choose(id: number, value: string | null): void;
}

/** Tells which field has opened a list or a picker, also when the site's own script asked for it. */
export function watchDrawnFields(tell: (news: FrameNews) => void): DrawnFields {
  let lastId = 0;
  let shown: { readonly field: Field; readonly type: WebControl['type'] } | null = null;

  const show = (field: Field, control: FieldControl) => {
    // Suggestions follow what is typed: it stays the same list.
    if (shown?.field !== field || shown.type !== control.type) lastId += 1;
    // Both hide and choose clear this, so the same field gets a new id next time and a late answer
    // to the earlier control is dropped.
    shown = { field, type: control.type };
    tell({ kind: 'control', control: { ...control, id: lastId } });
  };
  const hide = () => {
    if (shown) tell({ kind: 'control', control: null });
    shown = null;
  };

  const findOpened = (target: EventTarget | undefined) => {
    // The focused field comes first, then the shadow tree of the event's target, which
    // document.querySelector can't look into.
    const focused = focusedElement();
    const root = target instanceof Node ? target.getRootNode() : null;
    const opened = focused?.matches(OPEN)
      ? focused
      : ((root instanceof ShadowRoot ? root.querySelector(OPEN) : null) ?? document.querySelector(OPEN));
    if (opened instanceof HTMLSelectElement) {
      if (isPainted(opened)) return;
      closeUnseen(opened);
      show(opened, listOf(opened));
    } else if (opened instanceof HTMLInputElement) {
      const picker = pickerOf(opened);
      if (!picker) return;
      closeUnseen(opened);
      show(opened, picker);
    }
  };
  const suggest = () => {
    const focused = focusedElement();
    const options = focused instanceof HTMLInputElement ? suggestionsFor(focused) : [];
    if (focused instanceof HTMLInputElement && options.length > 0) {
      show(focused, { type: 'suggestions', box: boxOf(focused), options });
    } else if (shown?.type === 'suggestions') hide();
  };

  // Most lists needn't be opened first: the next press could still land in one that is closing.
  afterPage(['mousedown', 'keydown'], opensList, (event) => {
    const [select] = event.composedPath();
    if (!(select instanceof HTMLSelectElement)) return;
    // This also keeps the press from moving the focus, so the next line does it by hand.
    event.preventDefault();
    select.focus();
    show(select, listOf(select));
  });
  for (const type of ['mousedown', 'click', 'keydown', 'keyup'] as const) {
    const follow = (event: Event) => {
      if (!event.isTrusted) return;
      // Read now: composedPath() is empty once the event has been dispatched.
      const [target] = event.composedPath();
      // Chromium opens them once all listeners have run.
      setTimeout(() => {
        findOpened(target);
        // The keyup is left out below, so that releasing an arrow key doesn't ask again.
        const asks = event instanceof KeyboardEvent ? /^Arrow(Down|Up)$/.test(event.key) : type === 'click';
        if (asks && type !== 'keyup' && target instanceof HTMLInputElement && target.list) suggest();
      });
    };
    addEventListener(type, follow, { capture: true, passive: true });
  }
  // The input event that choose dispatches isn't trusted, so a chosen suggestion doesn't open the
  // list again.
  addEventListener('input', ({ isTrusted }) => isTrusted && suggest(), { capture: true, passive: true });
  addEventListener('focusout', () => shown?.type === 'suggestions' && hide(), { capture: true, passive: true });
  // The told box is measured against the viewport and goes stale here; capture also hears inner
  // scrollers, whose events don't bubble.
  addEventListener('scroll', hide, { capture: true, passive: true });
  addEventListener('resize', hide);
  addEventListener('pagehide', hide);

  return {
    choose(id, value) {
      if (id !== lastId || !shown) return;
      const { field } = shown;
      shown = null;
      if (!field.isConnected || value === null) return;
      if (field instanceof HTMLSelectElement) {
        if (field.selectedIndex === Number(value)) return;
        field.selectedIndex = Number(value);
      } else {
        if (field.value === value) return;
        field.value = value;
      }
      // Setting a value from a script raises no events, so the site hears of it through these two,
      // input before change. Only input is composed and leaves a shadow tree.
      field.dispatchEvent(new Event('input', { bubbles: true, composed: true }));
      field.dispatchEvent(new Event('change', { bubbles: true }));
    },
  };
}

function opensList(event: MouseEvent | KeyboardEvent): boolean {
  const [select] = event.composedPath();
  if (!event.isTrusted || !(select instanceof HTMLSelectElement)) return false;
  // Only a single-choice select of one visible row drops a list down; :disabled also covers a
  // disabled fieldset around it.
  if (select.matches(':disabled') || select.multiple || select.size > 1 || isPainted(select)) return false;
  if (event instanceof MouseEvent) return event.button === 0;
  const { key, altKey, ctrlKey, metaKey } = event;
  if (ctrlKey || metaKey) return false;
  return altKey ? /^Arrow(Up|Down)$/.test(key) : [' ', 'Enter', 'F4'].includes(key);
}

/** Such a list is a part of the page. */
function isPainted(select: HTMLSelectElement): boolean {
  return getComputedStyle(select).appearance === 'base-select';
}

/** Chromium closes the list or picker of a field that isn't drawn, and nothing of it is seen or told to the site. */
function closeUnseen(field: Field): void {
  const before = field.getAttribute('style');
  field.style.setProperty('display', 'none', 'important');
  // Measuring forces the layout now. Without it, hiding and restoring would fall into one pass and
  // the field would never count as gone.
  field.getBoundingClientRect();
  if (before === null) field.removeAttribute('style');
  else field.setAttribute('style', before);
}

function boxOf(field: Element): ViewBox {
  const { x, y, width, height } = field.getBoundingClientRect();
  return { x, y, width, height };
}

/** Options are told by their places: their values may be the same. */
function listOf(select: HTMLSelectElement): FieldControl {
  // Places are counted before hidden options are dropped, so they still fit selectedIndex: with
  // the second of three hidden, the values are 0 and 2.
  const options = [...select.options].slice(0, MOST_OPTIONS).flatMap((option, index) => {
    if (option.hidden || getComputedStyle(option).display === 'none') return [];
    const group = option.parentElement instanceof HTMLOptGroupElement ? option.parentElement : null;
    const disabled = option.disabled || (group?.disabled ?? false);
    return [{ value: String(index), label: option.label.trim(), group: group?.label ?? null, disabled }];
  });
  return { type: 'list', box: boxOf(select), value: String(select.selectedIndex), options };
}

function pickerOf(input: HTMLInputElement): FieldControl | null {
  const type = PICKERS.find((known) => known === input.type);
  const { value, min, max, step } = input;
  return type ? { type, box: boxOf(input), value, min, max, step } : null;
}

function suggestionsFor(input: HTMLInputElement): { value: string; label: string }[] {
  if (!input.list || input.readOnly || input.disabled) return [];
  // The line break below keeps a match from running over from value to label: written "bc" doesn't
  // fit value "ab" with label "cd". With nothing written, every option that has a value fits.
  const written = input.value.toLowerCase();
  const fits = ({ value, label }: HTMLOptionElement) =>
    value !== '' && value !== input.value && `${value}\n${label}`.toLowerCase().includes(written);
  return [...input.list.querySelectorAll('option')]
    .filter(fits)
    .slice(0, MOST_SUGGESTIONS)
    .map(({ value, label }) => ({ value, label }));
}
