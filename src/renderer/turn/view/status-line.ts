/*
 * Chooses the line under an answer from the state of its turn. A pending decision comes first,
 * then a running turn tells its current step or the writing and thinking, and an ended one sums up
 * how it went. The timer runs only until the turn has ended, after which the duration is part of
 * the label itself.
 */
import type { MessageFailure, MessagePart, MessageStatus } from '../../thread-runtime/thread-message.ts';
import type { TurnStep } from '../steps/turn-step.ts';
import { capitalized } from '../steps/wording/phrases.ts';
import { formatDuration } from './duration.ts';
import type { StatusLineState } from './status-line-state.ts';
import { thinkingVerb } from './thinking-verb.ts';
import { countedActions, turnSummary } from './turn-summary.ts';
import type { TurnState } from './turn-view.ts';

export interface StatusLineInput {
  readonly state: TurnState;
  readonly steps: readonly TurnStep[];
  /** What was written after the last step. */
  readonly answer: readonly MessagePart[];
  readonly status: MessageStatus | undefined;
  readonly durationMs: number | null;
  /** A decision of the person is pending. */
  readonly awaiting: boolean;
  readonly thinking: { readonly seed: string; readonly elapsedMs: number };
}

export function statusLine(turn: StatusLineInput): StatusLineState {
  const ended = { mark: 'static', timer: false } as const;
  const { state, steps, status, awaiting } = turn;
  if (awaiting) return { kind: 'awaiting', label: 'Жду вашего решения', mark: 'frozen', timer: true };
  if (state === 'running') {
    const label = liveLine(turn);
    // One waiting step is enough to freeze the mark, even while others still run; the label stays
    // that of the live line.
    return steps.some((step) => step.status === 'waiting')
      ? { kind: 'awaiting', label, mark: 'frozen', timer: true }
      : { kind: 'working', label, mark: 'animated', timer: true };
  }
  if (state === 'stopped') {
    // A stop with a limit tells the failure's own text, which may wrap; other stops get the header
    // with time and count.
    const { text, limit } = failureOf(status);
    return limit
      ? { kind: 'stopped', label: text.trim(), ...ended, wraps: true }
      : { kind: 'stopped', label: stoppedHeader(turn), ...ended };
  }
  if (state === 'failed') return { kind: 'failed', label: failedHeader(status), ...ended };
  return { kind: 'done', label: doneLine(turn), ...ended };
}

/** What a report of the failure should hold. */
export function failureDetail(state: TurnState, status: MessageStatus | undefined): string | null {
  // Null for states other than failed and for a blank detail.
  return (state === 'failed' && failureOf(status).detail.trim()) || null;
}

export function failureOf(status: MessageStatus | undefined): MessageFailure {
  // Without an error this falls back to an empty text, so callers can trim the result unchecked. A
  // plain string becomes a failure with no detail and no limit.
  const error = (status?.type === 'incomplete' && status.reason === 'error' && status.error) || '';
  return typeof error === 'string' ? { text: error, detail: '' } : error;
}

/**
 * Steps outside subtasks go before those within, and both before the answer's text.
 */
function liveLine({ steps, answer, thinking }: StatusLineInput): string {
  const busy = steps.filter(({ kind, status }) => kind === 'tool' && (status === 'running' || status === 'waiting'));
  const [first, ...others] = busy.filter(({ subtask }) => subtask === null);
  if (first) {
    if (others.length === 0) return first.label;
    // With three such steps busy, the first is named and 2 are counted. A label that already holds
    // a dash gets a dot before the count, to keep the two apart.
    return `${first.label}${first.label.includes(' — ') ? ' · ' : ' '}и ещё ${others.length}`;
  }
  const [subtask] = busy;
  if (subtask) return subtask.object ? `Подзадача: ${subtask.object}` : subtask.label;
  // Tool calls and blank parts are skipped, so whitespace alone doesn't count as writing. If the
  // last part left isn't text, the thinking verb is shown.
  const last = answer.findLast((part) => part.type !== 'tool-call' && part.text.trim() !== '');
  return last?.type === 'text' ? 'Пишу ответ…' : thinkingVerb(thinking.seed, thinking.elapsedMs);
}

function stoppedHeader({ steps, durationMs }: StatusLineInput): string {
  const done = steps.filter(({ kind, status }) => kind === 'tool' && status === 'done').length;
  const header = durationMs === null ? 'Остановлено' : `Остановлено через ${formatDuration(durationMs)}`;
  return done > 0 ? `${header} · выполнено ${countedActions(done)}` : header;
}

function failedHeader(status: MessageStatus | undefined): string {
  // A failed turn whose status isn't incomplete is told as one where the model answered nothing;
  // an incomplete one with a blank text gets the bare header.
  const reason = status?.type === 'incomplete' ? failureOf(status).text.trim() : 'модель ничего не ответила';
  return reason === '' ? 'Не удалось закончить' : `Не удалось закончить · ${reason}`;
}

function doneLine({ steps, durationMs }: StatusLineInput): string {
  const duration = durationMs === null ? '' : `Работал ${formatDuration(durationMs)}`;
  // Without a duration the summary opens the line, hence the capital. If both are empty, the
  // single verb remains.
  return capitalized([duration, turnSummary(steps)].filter(Boolean).join(' · ')) || 'Работал';
}
