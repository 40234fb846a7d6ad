/*
 * Shows a dialog that collects the values a service wants, submits them and tells how it went.
 * `ConnectorKeyDialog` owns the values and the step; `KeyInput` draws one field and reports its
 * text upwards, and `Connected` takes the place of the form after success. A submit first looks
 * for an empty field, then waits for `onSubmit`, and either returns to the form with an error or
 * ends at the outcome. While the answer is awaited, the fields are read-only and the dialog can't
 * be closed.
 */
import Check from 'lucide-react/icons/check';
import CircleCheck from 'lucide-react/icons/circle-check';
import Eye from 'lucide-react/icons/eye';
import EyeOff from 'lucide-react/icons/eye-off';
import { type ClipboardEvent, type SubmitEvent, useEffect, useId, useRef, useState } from 'react';
import type { KeySubmission } from '../../../shared/connector-connection.ts';
import { Button } from '../../kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../kit/dialog.tsx';
import { focusOrigin, takeFreeFocus } from '../../kit/focus-return.ts';
import { AdminProgress } from '../../kit/progress-line.tsx';
import { Input } from '../../kit/text-field.tsx';
import type { ConnectedState, KeyField } from '../connector-list.ts';
import { fromLink, type KeyError, type KeyValues, keyDialogTitle, keyFailure, missingField } from './key-values.ts';

const NEEDS_UPDATE_WORDS = 'Администратор изменил настройки. Введите данные заново.';
const LIMITED_ACCESS_WORDS = 'Принято, но прав у ключа мало.';

interface ConnectorKeyDialogProps {
  /** Of the connector. */
  readonly name: string;
  readonly fields: readonly KeyField[];
  /** How the person stands with it. */
  readonly state: ConnectedState;
  readonly onSubmit: (values: KeyValues) => Promise<KeySubmission>;
  readonly onClose: () => void;
  /** Takes the focus where the button that had it has gone, as it does once the connector works. */
  readonly returnFocus: () => void;
}

/**
 * An error can exist only with the form and a warning only with the outcome, so neither can linger
 * into another step. The way goes from form to checking, then back to form or on to done.
 */
type Step =
  | { readonly name: 'form'; readonly error: KeyError | null }
  | { readonly name: 'checking' }
  | { readonly name: 'done'; readonly warning: string | null };

/** Asks the person for what a service has given them. What they type lives here, and goes with the dialog. */
export function ConnectorKeyDialog({ name, fields, state, onSubmit, onClose, returnFocus }: ConnectorKeyDialogProps) {
  const [values, setValues] = useState<KeyValues>({});
  const [step, setStep] = useState<Step>({ name: 'form', error: null });
  // Read once, at the first render, and kept: by the time the dialog closes, the focus has been
  // elsewhere.
  const [origin] = useState(focusOrigin);
  const form = useRef<HTMLFormElement>(null);
  const errorId = useId();
  const isChecking = step.name === 'checking';
  const error = step.name === 'form' ? step.error : null;
  // Runs after the render that marks the field invalid, so the selector can find it. Each failed
  // attempt builds a new error object, so the focus moves again even when the same field fails
  // twice. An error without a field marks nothing, and the focus stays where it is.
  useEffect(() => {
    if (error) form.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus();
  }, [error]);

  // Typing takes the error away at once. It can't pull a running check back to the form, because
  // the fields are read-only by then.
  const change = (id: string, value: string) => {
    setValues({ ...values, [id]: value });
    setStep({ name: 'form', error: null });
  };
  const submit = async (event: SubmitEvent) => {
    event.preventDefault();
    // Enter in a read-only field may still submit the form; this keeps a second request from
    // starting.
    if (isChecking) return;
    const missing = missingField(fields, values);
    if (missing) return setStep({ name: 'form', error: missing });
    setStep({ name: 'checking' });
    // Sends exactly the ids in `fields`, trimmed: ' abc ' goes out as 'abc'. `missingField` trims
    // as well, so a value of spaces alone has been turned back before this.
    const answer = await onSubmit(Object.fromEntries(fields.map(({ id }) => [id, values[id]?.trim() ?? ''])));
    if (!answer.ok) return setStep({ name: 'form', error: keyFailure(answer.code, fields) });
    // Accepted values leave the state right away, though the dialog stays open for the outcome.
    // After a refusal they are kept, so that the person can correct them.
    setValues({});
    // Whatever the warning says, the person reads one fixed sentence; without a warning there is
    // none.
    setStep({ name: 'done', warning: answer.warning && LIMITED_ACCESS_WORDS });
  };

  // The dialog is open for as long as it is mounted, so closing is up to the parent. A request to
  // close during the check is ignored, as the answer would have nowhere to show.
  return (
    <Dialog open onOpenChange={() => !isChecking && onClose()}>
      <DialogContent
        showCloseButton={false}
        onCloseAutoFocus={(event) => {
          // While the element that had the focus is still in the document, the dialog's own return
          // of focus is left alone. Once it is gone, that default is stopped so that it doesn't
          // compete with `returnFocus`.
          if (origin?.isConnected) return;
          event.preventDefault();
          returnFocus();
        }}
      >
        <DialogHeader>
          <DialogTitle>{`${keyDialogTitle(state)} · ${name}`}</DialogTitle>
          {step.name !== 'done' && (
            <DialogDescription className={state === 'needs_update' ? '' : 'sr-only'}>
              {state === 'needs_update' ? NEEDS_UPDATE_WORDS : `Данные для подключения ${name}`}
            </DialogDescription>
          )}
        </DialogHeader>
        {step.name === 'done' ? (
          <Connected name={name} warning={step.warning} onClose={onClose} />
        ) : (
          <form ref={form} noValidate onSubmit={submit} className="flex flex-col gap-4">
            {fields.map((field) => (
              <KeyInput
                key={field.id}
                field={field}
                value={values[field.id] ?? ''}
                readOnly={isChecking}
                errorId={error?.fieldId === field.id ? errorId : null}
                onChange={(value) => change(field.id, value)}
              />
            ))}
            {error && (
              <p id={errorId} role="alert" className="text-small text-destructive">
                {error.words}
              </p>
            )}
            <AdminProgress message={isChecking ? 'Проверяем…' : null} />
            <DialogFooter>
              <Button off={isChecking} onClick={onClose}>
                Отмена
              </Button>
              <Button type="submit" look="primary" off={isChecking}>
                Подключить
              </Button>
            </DialogFooter>
          </form>
        )}
      </DialogContent>
    </Dialog>
  );
}

interface KeyInputProps {
  readonly field: KeyField;
  readonly value: string;
  readonly readOnly: boolean;
  /** Of what is wrong with the value. */
  readonly errorId: string | null;
  readonly onChange: (value: string) => void;
}

/**
 * The value belongs to the dialog; only whether it is shown and whether it came from a link are
 * kept here, separately for each field.
 */
function KeyInput({ field, value, readOnly, errorId, onChange }: KeyInputProps) {
  const { label, secret, hint } = field;
  const [isShown, setShown] = useState(false);
  const [isFromLink, setFromLink] = useState(false);
  const id = useId();
  // Goes into `aria-describedby` only where a hint is drawn, so that the attribute doesn't point
  // at nothing. `errorId` is joined in the same way, but its paragraph is drawn by the dialog
  // below all the fields.
  const hintId = useId();
  // Every change of the text passes through here, so the note about the link goes as soon as the
  // person edits the value by hand.
  const write = (text: string, isTaken: boolean) => {
    setFromLink(isTaken);
    onChange(text);
  };
  // Ordinary text gives null and is pasted by the browser at the cursor. A value found in a link
  // replaces the whole field instead: with `linkParam` 'key', a link whose query has key=a%2Bb
  // leaves a+b. Without `preventDefault` the link itself would be pasted too.
  const paste = (event: ClipboardEvent) => {
    const taken = readOnly ? null : fromLink(field, event.clipboardData.getData('text'));
    if (taken === null) return;
    event.preventDefault();
    write(taken, true);
  };
  const Icon = isShown ? EyeOff : Eye;
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="text-small font-medium text-muted-foreground">
        {label}
      </label>
      <div className="relative">
        <Input
          id={id}
          type={secret && !isShown ? 'password' : 'text'}
          value={value}
          readOnly={readOnly}
          autoComplete="off"
          spellCheck={false}
          placeholder={secret ? 'Вставьте значение' : undefined}
          aria-invalid={errorId !== null}
          aria-describedby={[errorId, hint && hintId].filter(Boolean).join(' ') || undefined}
          onChange={({ target }) => write(target.value, false)}
          onPaste={paste}
          className={secret ? 'pr-11' : ''}
        />
        {secret && (
          <Button
            size="icon"
            aria-label={isShown ? 'Скрыть значение' : 'Показать значение'}
            onClick={() => setShown(!isShown)}
            className="absolute top-1 right-1 text-muted-foreground hover:text-foreground"
          >
            <Icon aria-hidden="true" size={16} />
          </Button>
        )}
      </div>
      {hint && (
        <p id={hintId} className="text-caption text-muted-foreground">
          {hint}
        </p>
      )}
      {isFromLink && (
        <p role="status" className="flex items-center gap-1.5 text-caption text-positive">
          <Check aria-hidden="true" size={14} />
          Токен взят из ссылки
        </p>
      )}
    </div>
  );
}

interface ConnectedProps {
  readonly name: string;
  readonly warning: string | null;
  readonly onClose: () => void;
}

/**
 * The form goes, and its submit button with it, so the button here is offered the focus. It is
 * described by the outcome, which lets a screen reader tell of the success along with the button.
 */
function Connected({ name, warning, onClose }: ConnectedProps) {
  const outcomeId = useId();
  return (
    <>
      <p id={outcomeId} className="flex items-center gap-2.5">
        <CircleCheck aria-hidden="true" size={20} className="shrink-0 text-positive" />
        {`${name} подключён`}
      </p>
      {warning && (
        <p role="status" className="rounded-control bg-muted px-3 py-2 text-small">
          {warning}
        </p>
      )}
      <DialogFooter>
        <Button ref={takeFreeFocus} look="primary" aria-describedby={outcomeId} onClick={onClose}>
          Готово
        </Button>
      </DialogFooter>
    </>
  );
}
