/*
 * Shows the agent's questions one at a time and collects the answers by mouse or keyboard. The
 * progress lives in a store outside the component, so a panel that is mounted again goes on where
 * it was. Handlers compute a changed progress from the current one and hand it to `change`, which
 * renders it and moves the focus to match, or to `goOn`, which also goes to the next question or
 * sends the answers. Which element has the keyboard is read from `data-current`, found on one row
 * or, during editing, on the text input.
 */
import ChevronDown from 'lucide-react/icons/chevron-down';
import ChevronUp from 'lucide-react/icons/chevron-up';
import X from 'lucide-react/icons/x';
import { type KeyboardEvent, type ReactNode, useId, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { Button } from '../../kit/button.tsx';
import type { QuestionRequest } from '../question-request.ts';
import { useQuestionProgress } from './kept-progress.ts';
import { usePanelKeyboard } from './panel-keyboard.ts';
import { questionKeyAction } from './question-keys.ts';
import {
  advance,
  back,
  canAdvance,
  collected,
  focusOption,
  moveFocus,
  pickedAt,
  type QuestionProgress,
  setEditing,
  setTyped,
  toggleOption,
  typedAt,
} from './question-progress.ts';

interface QuestionPanelProps {
  readonly request: QuestionRequest;
  /** The answers are on their way. */
  readonly busy: boolean;
  /** One list of texts for each question that can be read. */
  readonly onAnswer: (answers: readonly (readonly string[])[]) => void;
}

/** Asks the person what the agent wants to know, one question after another. */
export function QuestionPanel({ request, busy, onAnswer }: QuestionPanelProps) {
  const { questions } = request;
  const { progress, setProgress } = useQuestionProgress(request);
  // Folding is the panel's own state: unlike the progress, it starts anew with each mount.
  const [open, setOpen] = useState(true);
  const panel = useRef<HTMLElement>(null);
  const list = useRef<HTMLDivElement>(null);
  // Does nothing while the panel is folded, since the list isn't rendered then.
  const takeKeyboard = () => list.current?.querySelector<HTMLElement>('[data-current]')?.focus();
  const enter = () => {
    // The rows have to be in the document before one can be focused, so unfolding can't wait for
    // the next render.
    if (!open) flushSync(() => setOpen(true));
    takeKeyboard();
  };
  const isStray = usePanelKeyboard(panel, enter);
  const titleId = useId();
  const question = questions[progress.step];
  // Also the case when none of the questions could be read. It has to stay below the hooks, which
  // must run on every render.
  if (!question) return null;

  const { step } = progress;
  // Three options and a free answer make four rows, 0 to 3, the free answer last.
  const rowCount = question.options.length + (question.custom ? 1 : 0);
  const isLast = step === questions.length - 1;
  const isAnswered = canAdvance(progress, question);

  /** What the person does here takes the keyboard along. */
  const change = (changed: QuestionProgress) => {
    // Rendered at once, because `data-current` moves with the progress and `takeKeyboard` would
    // otherwise focus the old row.
    flushSync(() => setProgress(changed));
    takeKeyboard();
  };
  // `from` carries a pick that isn't in the store yet: `progress` is the value of this render, so
  // reading it after a change would lose the pick.
  const goOn = (from = progress) => {
    const result = advance(from, questions.length);
    // After the last question the progress is stored as it is, so the answers are still there if
    // sending fails.
    change(result.type === 'next' ? result.progress : from);
    if (result.type === 'done') onAnswer(result.answers);
  };
  // The free answer's row with its input open, as both a click and a key lead there.
  const typing = setEditing(focusOption(progress, question.options.length), true);
  const pick = (row: number) => {
    const option = question.options[row];
    // Returns a new progress and stores nothing. A row without an option leaves the progress as it
    // was.
    return option ? toggleOption(focusOption(progress, row), question, option.label) : progress;
  };
  // With a single choice a click answers and goes on; with several the person goes on by
  // themselves.
  const choose = (row: number) => (question.multiple ? change(pick(row)) : goOn(pick(row)));
  // `focused` and `current` part ways during editing: the row keeps its place in the Tab order,
  // while the focus belongs to the input.
  const rowAt = (row: number) => ({
    number: row + 1,
    focused: row === progress.focus,
    current: row === progress.focus && !progress.editing,
    off: busy,
    onHover() {
      // Pointer moves come in great numbers, and only a new row is worth a change. While the
      // person writes, the pointer must not take them out of the input.
      if (row === progress.focus || progress.editing) return;
      const isHere = list.current?.contains(document.activeElement);
      // The focus follows the pointer only if it is in the list already. Otherwise just the mark
      // moves, and whoever writes in the message field goes on undisturbed.
      (isHere ? change : setProgress)(focusOption(progress, row));
    },
    onPress: () => (row < question.options.length ? choose(row) : change(typing)),
  });

  const pressKey = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey, repeat, nativeEvent } = event;
    // Shortcuts and keys of an input method are left alone. `isStray` comes last because it may
    // itself move the focus to the message field.
    if (busy || ctrlKey || metaKey || altKey || nativeEvent.isComposing || isStray(event)) return;
    const action = questionKeyAction(key, progress, question);
    // A row would take Enter for a click.
    if (action.type !== 'none' || key === 'Enter') event.preventDefault();
    // A key that is held down answers one question, not all of them.
    if (action.type === 'none' || (repeat && action.type !== 'move')) return;
    switch (action.type) {
      case 'move':
        // Needs `rowCount` and not the number of options, so that the arrows reach the free answer
        // as well.
        return change(moveFocus(progress, action.delta, rowCount));
      case 'toggle':
        return change(pick(action.row));
      case 'answer':
        return goOn(pick(action.row));
      case 'edit':
        return change(typing);
      case 'stop-editing':
        return change(setEditing(progress, false));
      case 'back':
        return change(back(progress));
      case 'advance':
      case 'skip':
        // Both go on alike: `questionKeyAction` gives 'advance' only when the question is
        // answered, while 'skip' asks for no answer. What was picked before skipping isn't cleared
        // here.
        return goOn();
    }
  };

  return (
    <section
      ref={panel}
      aria-label="Вопрос ассистента"
      aria-busy={busy}
      // The second press of a double click isn't meant for the question that follows.
      onClickCapture={(press) => press.detail > 1 && press.stopPropagation()}
      className="group/panel mb-3 [animation:var(--animate-appear),var(--animate-settle)] rounded-box border border-border bg-card text-small shadow-raised"
    >
      <header className="flex items-start gap-2.5 py-2.5 pr-2.5 pl-4">
        <span className="mt-2 rounded-[0.4rem] bg-muted px-1.5 text-caption text-muted-foreground tabular-nums">
          {step + 1}/{questions.length}
        </span>
        <h2
          id={titleId}
          className={`min-w-0 flex-1 py-1 text-base font-medium ${open ? 'max-h-[clamp(1lh,15vh,6lh)] overflow-y-auto wrap-anywhere' : 'truncate'}`}
        >
          {question.question}
        </h2>
        <Button
          size="icon"
          aria-label={open ? 'Свернуть' : 'Развернуть'}
          aria-expanded={open}
          onClick={() => (open ? setOpen(false) : enter())}
        >
          {open ? <ChevronDown size={16} /> : <ChevronUp size={16} />}
        </Button>
        <Button size="icon" aria-label="Закрыть" off={busy} onClick={() => onAnswer(collected(progress))}>
          <X size={16} />
        </Button>
      </header>
      {open && (
        <>
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't scroll in every engine */}
          <div
            key={step}
            ref={list}
            role="group"
            aria-labelledby={titleId}
            onKeyDown={pressKey}
            className="flex max-h-[clamp(5rem,100vh-26rem,24rem)] flex-col gap-0.5 overflow-y-auto px-2 py-0.5"
          >
            {question.options.map(({ label, description }, row) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the rows never change, and two may have one label
              <QuestionRow key={row} {...rowAt(row)} pressed={pickedAt(progress, step).includes(label)}>
                <span className="font-medium">{label}</span>
                {description && <span className="text-muted-foreground">{description}</span>}
              </QuestionRow>
            ))}
            {question.custom && (
              <>
                <QuestionRow {...rowAt(question.options.length)} pressed={typedAt(progress, step).trim() !== ''}>
                  <span className="font-medium">Свой ответ</span>
                </QuestionRow>
                <input
                  aria-label="Свой ответ"
                  placeholder="Введите свой ответ"
                  value={typedAt(progress, step)}
                  readOnly={busy}
                  data-current={progress.editing || undefined}
                  onFocus={() => progress.editing || setProgress(typing)}
                  // Whoever comes back from elsewhere writes on here.
                  onBlur={({ relatedTarget }) => {
                    // Going to another row ends the editing. When the focus leaves the list, or
                    // goes nowhere, `contains` is false and the input stays current.
                    if (list.current?.contains(relatedTarget)) setProgress(setEditing(progress, false));
                  }}
                  onChange={(event) => setProgress(setTyped(progress, event.target.value))}
                  className="mx-2.5 mt-0.5 mb-1.5 h-9 shrink-0 rounded-control border border-field-border/60 bg-background px-3 text-base -outline-offset-1 placeholder:text-placeholder"
                />
              </>
            )}
          </div>
          <footer className="flex items-center gap-1.5 px-2.5 pt-2 pb-2.5">
            {step > 0 && (
              <Button size="small" off={busy} onClick={() => change(back(progress))}>
                Назад
              </Button>
            )}
            <span className="min-w-0 flex-1 truncate px-1.5 text-caption text-muted-foreground group-focus-within/panel:invisible">
              ↑ — ответить с клавиатуры
            </span>
            <Button size="small" off={busy} onClick={() => goOn()}>
              Пропустить
            </Button>
            <Button look="primary" size="small" off={busy || !isAnswered} onClick={() => goOn()}>
              {isLast ? 'Готово' : 'Дальше'}
            </Button>
          </footer>
        </>
      )}
    </section>
  );
}

interface QuestionRowProps {
  readonly number: number;
  /** The keys act on it. */
  readonly focused: boolean;
  /**
   * Where `takeKeyboard` puts the focus; false for all rows while the free answer is being
   * written.
   */
  readonly current: boolean;
  readonly pressed: boolean;
  /**
   * Presses are ignored, but the row can still have the focus.
   */
  readonly off: boolean;
  readonly onHover: () => void;
  readonly onPress: () => void;
  readonly children: ReactNode;
}

/**
 * Only the focused row can be reached with Tab; the arrows do the rest. When `off`, the button is
 * marked with `aria-disabled` and loses its click handler instead of being `disabled`, which would
 * take it out of the keyboard's reach while the answers are on their way. The number is shown up
 * to 9, as no single digit key picks a later row.
 */
function QuestionRow({ number, focused, current, pressed, off, onHover, onPress, children }: QuestionRowProps) {
  return (
    <button
      type="button"
      aria-pressed={pressed}
      aria-disabled={off || undefined}
      tabIndex={focused ? 0 : -1}
      data-current={current || undefined}
      onPointerMove={onHover}
      onClick={off ? undefined : onPress}
      className="group/row flex w-full shrink-0 items-center gap-3 rounded-control px-2.5 py-2 text-left -outline-offset-2 hover:bg-muted aria-disabled:opacity-60 group-focus-within/panel:data-current:bg-muted"
    >
      <span className="flex min-w-0 flex-1 flex-col wrap-anywhere">{children}</span>
      {number < 10 && (
        <span
          aria-hidden="true"
          className="flex size-6 shrink-0 items-center justify-center rounded-[0.4rem] border border-border text-caption text-muted-foreground tabular-nums group-aria-pressed/row:border-primary group-aria-pressed/row:bg-primary group-aria-pressed/row:text-primary-foreground"
        >
          {number}
        </span>
      )}
    </button>
  );
}
