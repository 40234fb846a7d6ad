/*
 * Lists the recordings that have no text yet, and draws nothing when there are none. Each row goes
 * by its problem: while that is null the sound is being written down, so the row can be put off
 * but not deleted; once there is one, it can be retried or deleted. A retry also waits for the
 * idle phase, so that it doesn't meet a recording or a sending already under way.
 */
import MicOff from 'lucide-react/icons/mic-off';
import { Button } from '../../kit/button.tsx';
import { focusComposer } from '../../kit/focus-composer.ts';
import { useSelected } from '../../state/observable.ts';
import type { Dictation } from './dictation.ts';
import { elapsedLabel } from './level-track.ts';

interface UnwrittenRecordingsProps {
  readonly voice: Dictation;
  /** Puts the person back where they write when a recording goes. */
  readonly focusField?: () => unknown;
}

/** What was said and couldn't be written down: it waits beside the field. */
export function UnwrittenRecordings({ voice, focusField = focusComposer }: UnwrittenRecordingsProps) {
  const { phase, unwritten } = useSelected(voice, (state) => state);
  if (unwritten.length === 0) return null;
  // The pressed button can vanish with its row and take the focus along, so the focus is moved on
  // after the drop.
  const drop = (id: string) => {
    voice.drop(id);
    focusField();
  };
  // The call names no row: the dictation itself knows which one it is writing down.
  const putOff = () => {
    voice.putOff();
    focusField();
  };
  return (
    <ul
      aria-label="Нерасшифрованные записи"
      className="mb-2 flex max-h-42 flex-col gap-1.5 overflow-y-auto px-2.5 *:shrink-0"
    >
      {unwritten.map(({ id, durationMs, problem }) => (
        <li
          key={id}
          className="flex items-center gap-2 rounded-control border border-border bg-background py-1 pr-1 pl-2.5 text-small"
        >
          <MicOff aria-hidden="true" size={16} className="shrink-0 text-destructive" />
          <p role="status" className="min-w-0 flex-1 wrap-anywhere">
            <span className="font-medium tabular-nums">Запись {elapsedLabel(durationMs)}</span>{' '}
            <span className="text-muted-foreground">{problem ?? 'Расшифровываю сказанное…'}</span>
          </p>
          {problem === null ? (
            <Button size="small" onClick={putOff}>
              Отложить
            </Button>
          ) : (
            <Button size="small" off={phase !== 'idle'} onClick={() => voice.writeAgain(id)}>
              Повторить
            </Button>
          )}
          <Button size="small" off={problem === null} onClick={() => drop(id)}>
            Удалить
          </Button>
        </li>
      ))}
    </ul>
  );
}
