import Ghost from 'lucide-react/icons/ghost';
import { Button } from '../../kit/button.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../kit/tooltip.tsx';
import { useComposer } from '../../thread-runtime/use-thread.ts';

const LOCKED_HINT =
  'Временным чат не сделать, пока к сообщению приложены файлы: они уже на сервере. Сначала уберите файлы.';

interface TemporaryToggleProps {
  readonly pressed: boolean;
  /** The keys that do the same. */
  readonly hint: string;
  /** It can't be pressed, only released. */
  readonly locked: boolean;
  readonly onChange: (pressed: boolean) => void;
}

/** Makes a new chat a temporary one. */
function TemporaryToggle({ pressed, hint, locked, onChange }: TemporaryToggleProps) {
  const disabled = locked && !pressed;
  const toggle = (
    <Button
      size="small"
      aria-pressed={pressed}
      disabled={disabled}
      onClick={() => onChange(!pressed)}
      className="gap-1.5 text-muted-foreground hover:text-foreground aria-pressed:bg-temporary/12 aria-pressed:text-temporary"
    >
      <Ghost aria-hidden="true" size={16} />
      Временный
    </Button>
  );
  return (
    <Tooltip>
      {/* A button that is switched off gets no pointer. */}
      <TooltipTrigger asChild>{disabled ? <span>{toggle}</span> : toggle}</TooltipTrigger>
      <TooltipContent>{disabled ? LOCKED_HINT : `Временный чат (${hint})`}</TooltipContent>
    </Tooltip>
  );
}

/** Locked while files are attached: they are on the server already. */
export function ComposerTemporaryToggle(props: Omit<TemporaryToggleProps, 'locked'>) {
  const locked = useComposer(({ attachments }) => attachments.length > 0);
  return <TemporaryToggle {...props} locked={locked} />;
}
