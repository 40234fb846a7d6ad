/*
 * Turns the state of a turn into the line shown under its answer, in two passes. statusLine picks
 * kind, label and mark from the turn itself; silencedStatus may then replace that line while the
 * turn runs, going by trouble in the engine and by how long nothing has changed. turnSignal gives
 * the text whose changes the caller times, so what it includes decides what counts as silence. No
 * clock is read here: elapsed times come in as arguments.
 */
import { isServerAway, MODEL_SILENT_MS, type TurnTrouble } from '../../engine/turn-trouble.ts';
import type { MessageFailure, MessagePart, MessageStatus } from '../../thread-runtime/thread-message.ts';
import { isHandoverLine } from '../steps/browser-step.ts';
import { saysSomething, type TurnState, type TurnStep } from '../steps/turn-step.ts';
import { capitalized } from '../steps/wording/phrases.ts';
import { countedActions, hasFailed, turnSummary } from '../view/turn-summary.ts';
import { thinkingVerb } from './thinking-verb.ts';

/** The one line under an answer that says what is going on, and afterwards how it went. */
export interface StatusLineState {
  /**
   * 'silent' and 'worried' come from silencedStatus alone; statusLine gives the others.
   */
  readonly kind: 'working' | 'awaiting' | 'silent' | 'worried' | 'stopped' | 'failed' | 'done';
  readonly label: string;
  /**
   * 'animated' and 'dim' pulse, the latter at half speed; 'frozen' eases to rest, and 'static'
   * rests at once.
   */
  readonly mark: 'animated' | 'frozen' | 'dim' | 'static';
  /** The time that the answer has taken so far stands beside it. */
  readonly timer: boolean;
  readonly wraps?: true;
}

interface StatusLineInput {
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
  // The const assertion keeps 'static' a literal type, so that the spread still fits the union of
  // marks.
  const ended = { mark: 'static', timer: false } as const;
  const { state, steps, status, awaiting } = turn;
  // Tested before the state, so a pending decision wins over each of them.
  if (awaiting) return { kind: 'awaiting', label: 'Жду вашего решения', mark: 'frozen', timer: true };
  if (state === 'running') {
    const label = liveLine(turn);
    // One waiting step is enough to freeze the mark, even if the label names another step that
    // runs.
    return steps.some((step) => step.status === 'waiting')
      ? { kind: 'awaiting', label, mark: 'frozen', timer: true }
      : { kind: 'working', label, mark: 'animated', timer: true };
  }
  if (state === 'stopped') {
    const { text, limit } = failureOf(status);
    // With a limit, the failure's own text takes the place of the header, and the count of
    // finished actions is left out.
    return limit
      ? { kind: 'stopped', label: text.trim(), ...ended, wraps: true }
      : { kind: 'stopped', label: stoppedHeader(turn), ...ended };
  }
  if (state === 'failed') return { kind: 'failed', label: failedHeader(status), ...ended };
  return { kind: 'done', label: doneLine(turn), ...ended };
}

/** What a report of the failure should hold. */
export function failureDetail(state: TurnState, status: MessageStatus | undefined): string | null {
  return (state === 'failed' && failureOf(status).detail.trim()) || null;
}

/**
 * Callers can read and trim the text without a null check: a plain string gets an empty detail,
 * and a status that holds no error gives two empty strings.
 */
export function failureOf(status: MessageStatus | undefined): MessageFailure {
  const error = (status?.type === 'incomplete' && status.reason === 'error' && status.error) || '';
  return typeof error === 'string' ? { text: error, detail: '' } : error;
}

function liveLine({ steps, answer, thinking }: StatusLineInput): string {
  const busy = steps.filter(({ kind, status }) => kind === 'tool' && (status === 'running' || status === 'waiting'));
  // Steps of the turn itself go before those of a subtask, which are named only when no other tool
  // is busy.
  const [first, ...others] = busy.filter(({ subtask }) => subtask === null);
  if (first) {
    if (others.length === 0) return first.label;
    // With three busy steps, «Читаю «a»» becomes «Читаю «a» и ещё 2»; a label that already holds a
    // dash gets a dot before the count.
    return `${first.label}${first.label.includes(' — ') ? ' · ' : ' '}и ещё ${others.length}`;
  }
  const [subtask] = busy;
  if (subtask) return subtask.object ? `Подзадача: ${subtask.object}` : subtask.label;
  // Blank reasoning is skipped, so the last part with something in it decides between writing and
  // thinking.
  const last = answer.findLast((part) => saysSomething(part) || (part.type === 'reasoning' && part.text.trim() !== ''));
  return last?.type === 'text' ? 'Пишу ответ…' : thinkingVerb(thinking.seed, thinking.elapsedMs);
}

function stoppedHeader({ steps, durationMs }: StatusLineInput): string {
  // A step can be 'done' and still have failed, so the status alone would count too many.
  const done = steps.filter((step) => step.kind === 'tool' && step.status === 'done' && !hasFailed(step)).length;
  const header = durationMs === null ? 'Остановлено' : `Остановлено через ${formatDuration(durationMs)}`;
  return done > 0 ? `${header} · выполнено ${countedActions(done)}` : header;
}

function failedHeader(status: MessageStatus | undefined): string {
  // An incomplete status without an error text gives the bare header; any other status means that
  // no answer came.
  const reason = status?.type === 'incomplete' ? failureOf(status).text.trim() : 'модель ничего не ответила';
  return reason === '' ? 'Не удалось закончить' : `Не удалось закончить · ${reason}`;
}

function doneLine({ steps, durationMs }: StatusLineInput): string {
  const duration = durationMs === null ? '' : `Работал ${formatDuration(durationMs)}`;
  // Empty pieces are dropped before joining, so no separator is left hanging: 65 seconds and an
  // empty summary give «Работал 1 мин 5 с».
  return capitalized([duration, turnSummary(steps)].filter(Boolean).join(' · ')) || 'Работал';
}

/**
 * Must stay above MODEL_SILENT_MS: it is tested first, and a smaller value would keep the 'silent'
 * line from ever showing.
 */
const MODEL_WORRIED_MS = 120_000;
const WORRIED =
  'Модель задумалась. Подождите ещё пару минут — если ничего не изменится, остановите ход и отправьте запрос заново.';

/** As much of a turn's view as its silence is told from. */
interface StatedTurn {
  readonly state: TurnState;
  readonly steps: readonly TurnStep[];
  readonly status: StatusLineState;
}

interface Silence {
  /** Since the turn's signal last changed. */
  readonly silentMs: number;
  readonly trouble: TurnTrouble | null;
}

/** The line of a running turn when nothing comes, or when the model can't be reached. */
export function silencedStatus(turn: StatedTurn, { silentMs, trouble }: Silence): StatusLineState {
  const { state, status } = turn;
  // While the person is awaited, neither silence nor trouble replaces the line.
  if (state !== 'running' || status.kind === 'awaiting') return status;
  // Stands before the test for a busy tool, so trouble shows even while one runs.
  if (trouble) return { kind: 'worried', label: troubleText(trouble), mark: 'dim', timer: true };
  // A tool may take as long as it likes.
  if (turnWait(turn).busy) return status;
  if (silentMs >= MODEL_WORRIED_MS) return { kind: 'worried', label: WORRIED, mark: 'dim', timer: true };
  if (silentMs >= MODEL_SILENT_MS)
    return { kind: 'silent', label: 'Жду ответа модели…', mark: 'animated', timer: true };
  return status;
}

/** A text that changes with every sign of life. */
export function turnSignal(turn: StatedTurn, parts: readonly MessagePart[], trouble: TurnTrouble | null): string {
  // For a tool call only the arrival of its result counts, for other parts their length. A new
  // attempt to reach the model changes the text as well, and so starts the silence over.
  const { busy, person } = turnWait(turn);
  const grown = parts.map((part) =>
    part.type === 'tool-call'
      ? `${part.type}:${part.result === undefined ? 0 : 1}`
      : `${part.type}:${part.text.length}`,
  );
  // Missing values join as empty strings and keep their place: one finished step and a text of
  // five characters give "1|||text:5|".
  return [turn.steps.length, busy?.key, person?.key, grown.join(), trouble?.attempt].join('|');
}

/** The step that runs, and the one that is handed over to the person. */
function turnWait({ steps }: Pick<StatedTurn, 'steps'>) {
  return {
    busy: steps.find(({ kind, status }) => kind === 'tool' && status === 'running'),
    person: steps.find(({ status, label }) => status === 'waiting' && isHandoverLine(label)),
  };
}

/**
 * From this wait on, the text names minutes instead of the attempt. Since it is a full minute,
 * rounding can't give «0 мин»; 90 seconds become «2 мин».
 */
const LONG_WAIT_MS = 60_000;

/** By what the engine's message holds. */
const REASONS = [
  ['upstream_timeout', 'Модель не ответила вовремя.'],
  ['upstream_unreachable', 'С моделью не удалось связаться.'],
  ['upstream_error', 'Провайдер модели вернул ошибку.'],
] as const;

function troubleText({ reason, attempt, waitMs = 0 }: TurnTrouble): string {
  // The marker may stand anywhere in the reason, and the first match in the list wins.
  const known = REASONS.find(([marker]) => reason.includes(marker))?.[1];
  const cause = known ?? (isServerAway(reason) ? 'Нет связи с сервером Orvanta.' : 'Связь с моделью прервалась.');
  const next =
    waitMs >= LONG_WAIT_MS
      ? `Следующая попытка через ${Math.round(waitMs / 60_000)} мин — лучше остановить ход и попробовать снова.`
      : `Пробую снова, попытка ${attempt}. Можно остановить ход.`;
  return `${cause} ${next}`;
}

/** «2 мин 5 с»: never less than a second, and no seconds beside hours. */
export function formatDuration(milliseconds: number): string {
  // Rounded before it is split, so 59,600 ms become «1 мин» and not «60 с».
  const seconds = Math.max(1, Math.round(milliseconds / 1000));
  const hours = Math.floor(seconds / 3600);
  const minutes = Math.floor(seconds / 60) % 60;
  const rest = seconds % 60;
  // 3,725 seconds give «1 ч 2 мин»: the last 5 are dropped. Zero pieces go too, so two full
  // minutes are just «2 мин».
  const pieces =
    hours > 0 ? [[hours, 'ч'] as const, [minutes, 'мин'] as const] : [[minutes, 'мин'] as const, [rest, 'с'] as const];
  return pieces
    .filter(([count]) => count > 0)
    .map(([count, unit]) => `${count} ${unit}`)
    .join(' ');
}
