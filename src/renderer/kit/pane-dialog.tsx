import {
  type ComponentProps,
  createContext,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useContext,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { focusOrigin, focusTaken } from './focus-return.ts';
import { mergeClasses } from './merge-classes.ts';
import { lowerToasts } from './toast-store.ts';

interface Pane {
  /** Where its dialogs stand. */
  readonly element: HTMLElement;
  /** What they cover. */
  readonly content: RefObject<HTMLElement | null>;
  readonly isWriting: () => boolean;
}

const PaneContext = createContext<Pane | null>(null);

/** Whoever rests for so long has stopped writing. */
const WRITING_PAUSE_MS = 1000;

/** A part of the window that can be covered by a dialog of its own, while the rest stays within reach. */
export function DialogPane({ children }: { readonly children: ReactNode }) {
  const [element, setElement] = useState<HTMLElement | null>(null);
  const content = useRef<HTMLDivElement>(null);
  const writtenAt = useRef(Number.NEGATIVE_INFINITY);
  const pane = useMemo(() => {
    const isWriting = () =>
      performance.now() - writtenAt.current < WRITING_PAUSE_MS ||
      Boolean(content.current?.querySelector('[data-recording]'));
    return element && { element, content, isWriting };
  }, [element]);
  const noteWriting = () => {
    writtenAt.current = performance.now();
  };
  return (
    <PaneContext value={pane}>
      <div ref={setElement} className="relative flex min-h-0 flex-1 flex-col">
        <div ref={content} onInput={noteWriting} className="peer flex min-h-0 flex-1 flex-col">
          {children}
        </div>
        <div className="pointer-events-none absolute inset-0 z-20 bg-scrim opacity-0 transition-opacity peer-inert:pointer-events-auto peer-inert:opacity-100" />
      </div>
    </PaneContext>
  );
}

type PaneDialogProps = Omit<ComponentProps<'div'>, 'ref'> & {
  /** For when what had the focus is gone. */
  readonly returnFocus: () => void;
};

/**
 * Open for as long as it is drawn. It waits for a pause of whoever writes in the pane, and takes the focus itself, so
 * that no key that was meant for the text presses one of its buttons.
 */
export function PaneDialog(props: PaneDialogProps) {
  const pane = useContext(PaneContext);
  const [isDue, setDue] = useState(false);
  useEffect(() => {
    if (!pane || isDue) return;
    const look = () => setDue(!pane.isWriting());
    look();
    const timer = setInterval(look, 100);
    return () => clearInterval(timer);
  }, [pane, isDue]);
  return pane && isDue && createPortal(<OpenPaneDialog {...props} pane={pane} />, pane.element);
}

function OpenPaneDialog({ pane, returnFocus, className, ...props }: PaneDialogProps & { readonly pane: Pane }) {
  const box = useRef<HTMLDivElement>(null);
  const [origin] = useState(focusOrigin);
  const goBack = useEffectEvent(returnFocus);
  useEffect(() => {
    const { current: content } = pane.content;
    if (!content) return;
    const isElsewhere = focusTaken() && !content.contains(document.activeElement);
    content.inert = true;
    const raiseToasts = lowerToasts();
    if (!isElsewhere) box.current?.focus();
    // A menu that was open here has nothing to give the focus back to.
    const takeLostFocus = () => setTimeout(() => focusTaken() || box.current?.focus());
    document.addEventListener('focusout', takeLostFocus);
    return () => {
      document.removeEventListener('focusout', takeLostFocus);
      content.inert = false;
      raiseToasts();
      if (focusTaken()) return;
      if (origin?.matches('input, textarea') && content.contains(origin)) origin.focus();
      if (!focusTaken()) goBack();
    };
  }, [pane, origin]);

  return (
    <div className="@container-size pointer-events-none absolute inset-0 z-20 flex items-center justify-center px-4 pt-12 pb-4">
      <div
        ref={box}
        role="alertdialog"
        data-slot="pane-dialog"
        tabIndex={-1}
        onKeyDown={(press) => writeOn(press, origin)}
        className={mergeClasses(
          'pointer-events-auto flex max-h-full w-full max-w-140 animate-grow flex-col rounded-box border border-border bg-card text-foreground shadow-floating outline-none',
          className,
        )}
        {...props}
      />
    </div>
  );
}

/** What somebody types who hasn't looked up yet still goes into their text. */
function writeOn(press: KeyboardEvent, field: HTMLElement | null): void {
  const { key, target, currentTarget, ctrlKey, metaKey, altKey } = press;
  if (target !== currentTarget || key.length !== 1 || ctrlKey || metaKey || altKey) return;
  if (!isTextField(field) || field.selectionStart === null) return;
  press.preventDefault();
  field.setRangeText(key, field.selectionStart, field.selectionEnd ?? field.selectionStart, 'end');
  field.dispatchEvent(new InputEvent('input', { bubbles: true }));
}

const isTextField = (field: HTMLElement | null) =>
  field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement;
