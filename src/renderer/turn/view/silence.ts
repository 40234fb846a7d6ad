import type { MessagePart } from '../../thread-runtime/thread-message.ts';
import { MODEL_SILENT_MS, type TurnTrouble } from '../following/turn-trouble.ts';
import { isHandoverLine } from '../steps/handover-line.ts';
import type { StatusLineState } from './status-line-state.ts';
import { troubleText } from './trouble-text.ts';
import type { TurnView } from './turn-view.ts';

const MODEL_WORRIED_MS = 120_000;
const WORRIED =
  'Модель задумалась. Подождите ещё пару минут — если ничего не изменится, остановите ход и отправьте запрос заново.';

interface Silence {
  /** Since the turn's signal last changed. */
  readonly silentMs: number;
  readonly trouble: TurnTrouble | null;
}

/** The line of a running turn when nothing comes, or when the model can't be reached. */
export function silencedStatus(view: TurnView, { silentMs, trouble }: Silence): StatusLineState {
  const { state, status } = view;
  if (state !== 'running' || status.kind === 'awaiting') return status;
  if (trouble) return { kind: 'worried', label: troubleText(trouble), mark: 'dim', timer: true };
  // A tool may take as long as it likes.
  if (turnWait(view).busy) return status;
  if (silentMs >= MODEL_WORRIED_MS) return { kind: 'worried', label: WORRIED, mark: 'dim', timer: true };
  if (silentMs >= MODEL_SILENT_MS)
    return { kind: 'silent', label: 'Жду ответа модели…', mark: 'animated', timer: true };
  return status;
}

/** A text that changes with every sign of life. */
export function turnSignal(view: TurnView, parts: readonly MessagePart[], trouble: TurnTrouble | null): string {
  const { busy, person } = turnWait(view);
  const grown = parts.map((part) =>
    part.type === 'tool-call'
      ? `${part.type}:${part.result === undefined ? 0 : 1}`
      : `${part.type}:${part.text.length}`,
  );
  return [view.steps.length, busy?.key, person?.key, grown.join(), trouble?.attempt].join('|');
}

/** The step that runs, and the one that is handed over to the person. */
function turnWait({ steps }: TurnView) {
  return {
    busy: steps.find(({ kind, status }) => kind === 'tool' && status === 'running'),
    person: steps.find(({ status, label }) => status === 'waiting' && isHandoverLine(label)),
  };
}
