/*
 * Shows a web page that runs elsewhere and carries input and news between it and the person.
 * Pointer, keys and the answers to lists go through one sender to the bridge, so they keep their
 * order. The other way, news of the tab becomes state, from which the cursor, tooltip, menu and
 * lists are drawn over the canvas. The keyboard rests in an unseen text field, and whatever closes
 * over the page hands it back there. The sender exists only once the effect has run, and it is
 * made anew for another session or tab.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { ViewBox, ViewPoint, WebControl, WebViewNews } from '../../../platform/messages/web-view.ts';
import type { NavigateAction } from '../../../shared/browser-thread.ts';
import { copyImageToClipboard, copyRichToClipboard, copyToClipboard } from '../../kit/copy-to-clipboard.ts';
import { focusTaken } from '../../kit/focus-return.ts';
import { moveActiveIndex } from '../../kit/move-active-index.ts';
import { bridge } from '../../page-bridge.ts';
import { ON_MAC } from '../../shortcuts/chords.ts';
import { createInputSender, type InputSender } from './input-sender.ts';
import { seenPart } from './list-place.ts';
import { PageMenu } from './page-menu.tsx';
import { PaintedCanvas } from './painted-canvas.tsx';
import { PickerField } from './picker-field.tsx';
import { SuggestionList } from './suggestion-list.tsx';
import { takeKeys } from './take-keys.ts';
import { takePointer } from './take-pointer.ts';

interface PageAreaProps {
  readonly sessionID: string;
  readonly tabId: string;
  readonly title: string;
  readonly canGoBack: boolean;
}

/** Those at the side of a mouse. */
const HISTORY_BUTTONS: Readonly<Record<number, 'back' | 'forward'>> = { 3: 'back', 4: 'forward' };

/** Where a key leads in every browser. On macOS Alt moves along the words. */
function navigationOf({ key, altKey, ctrlKey, shiftKey, metaKey }: KeyboardEvent): NavigateAction | null {
  // With Shift or Meta the press stays the page's, also for F5.
  if (shiftKey || metaKey) return null;
  if (key === 'F5' && !altKey) return ctrlKey ? 'reload-fresh' : 'reload';
  // Only Alt by itself counts: Alt+ArrowLeft leads back, Control+Alt+ArrowLeft goes to the page.
  if (!altKey || ctrlKey || ON_MAC) return null;
  return key === 'ArrowLeft' ? 'back' : key === 'ArrowRight' ? 'forward' : null;
}

/**
 * The point is where the page reports it, measured from the corner of the area.
 */
type Tooltip = ViewPoint & { readonly text: string };

/** A web page as an element of the program: its picture, and whatever the person does there. It fills its place. */
export function PageArea({ sessionID, tabId, title, canGoBack }: PageAreaProps) {
  const area = useRef<HTMLDivElement>(null);
  const keyboard = useRef<HTMLTextAreaElement>(null);
  const sender = useRef<InputSender>(null);
  const [shape, setShape] = useState('default');
  const [tooltip, setTooltip] = useState<Tooltip | null>(null);
  const [caret, setCaret] = useState<ViewBox | null>(null);
  const [menu, setMenu] = useState<Extract<WebViewNews, { kind: 'menu' }> | null>(null);
  const [control, setControl] = useState<WebControl | null>(null);
  // Index of the marked suggestion; -1 while none is marked.
  const [active, setActive] = useState(-1);

  const focus = () => keyboard.current?.focus({ preventScroll: true });
  // Answers the open control and closes it. Null says that nothing was chosen, and the page is
  // told that as well.
  const choose = (value: string | null) => {
    if (control) sender.current?.add({ kind: 'control', id: control.id, value });
    setControl(null);
    // Whoever has closed a list may be writing elsewhere already.
    if (!focusTaken() || area.current?.parentElement?.contains(document.activeElement)) focus();
  };

  const navigate = useEffectEvent((action: NavigateAction) => {
    bridge()
      .browser.navigate({ sessionID, tabId, action })
      .catch(() => {});
  });

  /** Suggestions take the keys that move in them, and the browser those that lead to another page; all others are the page's. */
  const steer = useEffectEvent((press: KeyboardEvent): boolean => {
    const { key, repeat } = press;
    const action = navigationOf(press);
    // A key that is held down navigates once. Its repeats are still used up below, so the page
    // doesn't get them either.
    if (action && !repeat) navigate(action);
    if (action) return true;
    // From here on only suggestions take keys. Enter without a marked one falls through to false,
    // so it can still send the page's form.
    if (control?.type !== 'suggestions') return false;
    const next = /^Arrow/.test(key) ? moveActiveIndex(active, key, control.options.length) : null;
    // Compared with null because 0, the first suggestion, is a valid index.
    if (next !== null) setActive(next);
    else if (key === 'Enter' && active >= 0) choose(control.options[active]?.value ?? null);
    else if (key === 'Escape') choose(null);
    else return false;
    return true;
  });

  /** The press that closes a list must not open it again. */
  const closesControl = useEffectEvent(({ x, y }: ViewPoint): boolean => {
    // Suggestions stay open under a press in their field, as the person goes on writing there.
    if (!control || control.type === 'suggestions') return false;
    const { box } = control;
    // The box is the seen part of the field, and its edges count: with x 40 and width 160, presses
    // from 40 to 200 are inside.
    return x >= box.x && x <= box.x + box.width && y >= box.y && y <= box.y + box.height;
  });

  /** A page may lay a field wherever it likes: what belongs to one that nobody sees isn't drawn. */
  const showControl = (next: WebControl | null) => {
    // Cuts the box down to what is seen. One at y -30 with height 24 ends above the area and gives
    // null.
    const box = next && area.current && seenPart(next.box, area.current.getBoundingClientRect());
    setControl(next && box && { ...next, box });
    // Without this answer the page would go on waiting for a choice in a list that was never
    // drawn.
    if (next && !box) sender.current?.add({ kind: 'control', id: next.id, value: null });
  };

  const show = useEffectEvent((news: WebViewNews) => {
    switch (news.kind) {
      case 'pointer-shape':
        setShape(news.shape);
        break;
      case 'tooltip':
        setTooltip(news.text === null ? null : { x: news.x, y: news.y, text: news.text });
        break;
      case 'caret':
        setCaret(news.box);
        break;
      case 'menu':
        setMenu(news);
        break;
      case 'control':
        // The same id means new contents for the open control, such as other suggestions while the
        // person types, so the mark stays. Another id starts without one.
        if (news.control?.id !== control?.id) setActive(-1);
        showControl(news.control);
        break;
      case 'copied':
        void takeCopy(news);
        break;
    }
  });

  // Depends on the session and the tab alone. The handlers made with useEffectEvent see the latest
  // state, so a new control or menu doesn't tear down the listeners and lose what the sender
  // holds.
  useEffect(() => {
    const [surface, field] = [area.current, keyboard.current];
    if (!surface || !field) return;
    // One signal ends all listeners at once, also those that takePointer and takeKeys add.
    const end = new AbortController();
    const made = createInputSender((inputs) => bridge().browser.input({ sessionID, tabId, inputs }));
    sender.current = made;
    takePointer(surface, made.add, closesControl, end.signal);
    // The field may have the keyboard already or not, and no focus event would tell the page how
    // things stand at the start.
    made.add({ kind: 'focus', focused: document.activeElement === field });
    const takeKeyboard = (press: MouseEvent) => {
      // By default a press on the canvas would take the focus away from the text field.
      press.preventDefault();
      field.focus({ preventScroll: true });
    };
    surface.addEventListener('mousedown', takeKeyboard, { signal: end.signal });
    const goByButton = ({ button }: MouseEvent) => {
      const action = HISTORY_BUTTONS[button];
      if (action) navigate(action);
    };
    surface.addEventListener('mouseup', goByButton, { signal: end.signal });
    // The tooltip belongs to a place that scrolls away. The listener is passive, as it never stops
    // the wheel.
    surface.addEventListener('wheel', () => setTooltip(null), { signal: end.signal, passive: true });
    // Keeps the program's own context menu shut; the page sends news when one is to be shown.
    surface.addEventListener('contextmenu', (click) => click.preventDefault(), { signal: end.signal });
    takeKeys(field, made, steer, end.signal);
    // Views of other tabs arrive here too and are passed over.
    const stopListening = bridge().browser.onView((view) => {
      if (view.tabId === tabId) show(view.news);
    });
    return () => {
      // The signal ends only the DOM listeners, so the subscription to the bridge has to be ended
      // by itself.
      end.abort();
      stopListening();
    };
  }, [sessionID, tabId]);

  // Undefined in the first render, when the element isn't there yet. What needs the size is left
  // out until a later render.
  const place = area.current?.getBoundingClientRect();
  return (
    <div role="application" aria-label={title} className="relative size-full overflow-hidden bg-card">
      <div ref={area} className="absolute inset-0" style={{ cursor: shape }}>
        <PaintedCanvas tabId={tabId} />
      </div>
      <textarea
        ref={keyboard}
        data-page-keyboard=""
        onBlur={() => control?.type === 'suggestions' && setControl(null)}
        onContextMenu={(press) => press.preventDefault()}
        aria-label={title}
        autoComplete="off"
        autoCorrect="off"
        spellCheck={false}
        style={placeAt(caret)}
        className="pointer-events-none absolute w-px resize-none overflow-hidden border-0 p-0 opacity-0 outline-none"
      />
      {tooltip && place && <PageTooltip tooltip={tooltip} width={place.width} height={place.height} />}
      {menu && (
        <PageMenu
          {...{ sessionID, tabId, canGoBack }}
          request={menu}
          add={(input) => sender.current?.add(input)}
          onClose={() => {
            // The menu had the keyboard, and without focus() the next keys would miss the page.
            setMenu(null);
            focus();
          }}
        />
      )}
      {control?.type === 'suggestions' && place && (
        <SuggestionList control={control} area={place} active={active} onChoose={choose} />
      )}
      {control && control.type !== 'suggestions' && place && (
        <PickerField key={control.id} control={control} area={place} onDone={choose} />
      )}
    </div>
  );
}

/** Input methods open their windows beside the field. Outside of the area it would be scrolled to. */
function placeAt(caret: ViewBox | null) {
  const { x, y, height } = caret ?? { x: 0, y: 0, height: 1 };
  // The caret's height is kept free at the bottom: in an area 400 high, a caret at 395 with height
  // 20 is placed at 380.
  return { left: `clamp(0px, ${x}px, 100% - 1px)`, top: `clamp(0px, ${y}px, 100% - ${height}px)`, height };
}

/** Clear of the pointer. */
const TOOLTIP_GAP_PX = 20;

function PageTooltip({ tooltip, width, height }: { tooltip: Tooltip; width: number; height: number }) {
  const { x, y, text } = tooltip;
  // Opens towards the roomier side. In an area of 600 by 400, a point at 500, 350 gives right 100
  // and bottom 60, so the text grows to the left and upwards.
  const place = {
    ...(x < width / 2 ? { left: x } : { right: width - x }),
    ...(y < height / 2 ? { top: y + TOOLTIP_GAP_PX } : { bottom: height - y + TOOLTIP_GAP_PX / 2 }),
  };
  return (
    <div
      role="tooltip"
      style={place}
      className="pointer-events-none absolute max-w-form rounded-control bg-foreground px-2 py-1 text-caption whitespace-pre-line text-background"
    >
      {text}
    </div>
  );
}

/** What is copied in the page is copied on this machine. */
async function takeCopy({ text, html, image }: Extract<WebViewNews, { kind: 'copied' }>): Promise<void> {
  // A picture goes before text. Empty HTML counts as none, and then the plain text is copied
  // alone.
  if (image !== null) await copyImageToClipboard(`data:image/png;base64,${image}`);
  else if (html) await copyRichToClipboard(text, html);
  else await copyToClipboard(text);
}
