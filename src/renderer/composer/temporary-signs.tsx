import Ghost from 'lucide-react/icons/ghost';
import { Button } from '../kit/button.tsx';
import { Hint } from '../kit/tooltip.tsx';
import { useComposer } from '../thread-runtime/use-thread.ts';

const LOCKED_HINT =
  'Временным чат не сделать, пока к сообщению приложены файлы: они уже на сервере. Сначала уберите файлы.';

interface TemporaryToggleProps {
  readonly pressed: boolean;
  /** The keys that do the same. */
  readonly hint: string;
  readonly onChange: (pressed: boolean) => void;
}

/** Makes a new chat a temporary one. With files attached it can only be released: they are on the server already. */
export function TemporaryToggle({ pressed, hint, onChange }: TemporaryToggleProps) {
  const hasFiles = useComposer(({ attachments }) => attachments.length > 0);
  const disabled = hasFiles && !pressed;
  const toggle = (
    <Button
      size="small"
      aria-pressed={pressed}
      disabled={disabled}
      onClick={() => onChange(!pressed)}
      className="gap-1.5 text-muted-foreground hover:text-foreground aria-pressed:bg-temporary/12 aria-pressed:text-temporary"
    >
      <Ghost aria-hidden="true" size={16} />
      <span className="@max-sm:sr-only">Временный</span>
    </Button>
  );
  return (
    <Hint text={disabled ? LOCKED_HINT : `Временный чат (${hint})`}>
      {/* A button that is switched off gets no pointer. */}
      {disabled ? <span>{toggle}</span> : toggle}
    </Hint>
  );
}

/** Beside the title of a temporary chat. */
export function TemporaryHeaderMark() {
  return (
    <span
      data-temporary-pill
      className="inline-flex h-6 shrink-0 items-center gap-1 rounded-full bg-temporary/12 px-2 text-caption font-medium text-temporary"
    >
      <Ghost aria-hidden="true" size={14} />
      <span className="@max-sm:sr-only">Временный</span>
    </span>
  );
}

/** Around the window, for as long as its chat is a temporary one. */
export function TemporaryFrame() {
  return (
    <div
      aria-hidden="true"
      data-temporary-frame
      className="pointer-events-none fixed inset-0 z-70 border-2 border-dashed border-temporary"
    />
  );
}

const MARK_SIZE = 32;

/** What an empty temporary chat shows. */
export function TemporaryWelcome() {
  return (
    <div className="flex min-h-0 flex-1 flex-col items-center justify-center-safe overflow-hidden px-4 text-center">
      <Ghost aria-hidden="true" size={MARK_SIZE} strokeWidth={1.5} className="mb-3 text-temporary" />
      <h2 className="text-greeting font-semibold tracking-tight">Временный чат</h2>
      <p className="mt-2 max-w-prose text-balance text-muted-foreground">
        Не попадёт в историю и на сервер. Исчезнет, когда вы уйдёте из чата.
      </p>
      <p className="max-w-prose text-balance text-muted-foreground">Файлы и картинки здесь прикрепить нельзя.</p>
    </div>
  );
}
