import { pluralRu } from '../../../shared/plural-ru.ts';
import { stillRunning } from '../messages/answer-part.ts';
import { historyToThreadMessages } from '../messages/history-to-messages.ts';
import { messageFinishedAt } from '../messages/message-stamps.ts';
import { formatDuration } from '../status/status-wording.ts';
import type { TurnStep } from '../steps/turn-step.ts';
import { type TurnView, turnView } from './turn-view.ts';

/** What a subtask does, or did, in a session of its own. */
export interface SubtaskRun {
  readonly view: TurnView;
  /** Steps without the remarks between them. */
  readonly count: number;
  /** Nothing more will come. */
  readonly settled: boolean;
}

/** From the history of the subtask's session. */
export function subtaskRun(entries: readonly unknown[], running: boolean): SubtaskRun {
  const answers = historyToThreadMessages(entries).filter(({ role }) => role === 'assistant');
  const parts = answers.flatMap(({ content }) => content);
  const last = answers.at(-1);
  const view = running
    ? turnView({ parts: parts.map(stillRunning), status: { type: 'running' }, durationMs: null })
    : turnView({ parts, status: last?.status, durationMs: null });
  return {
    view,
    count: view.steps.filter(({ kind }) => kind !== 'remark').length,
    settled: !running && Boolean(last?.status ?? messageFinishedAt(last?.metadata?.custom)),
  };
}

/** «Подготовил отчёт · 3 шага · 2 мин 5 с», as far as it is known. */
export function subtaskLine({ label, subtask }: TurnStep, count?: number): string {
  const steps = count === undefined ? null : `${count} ${pluralRu(count, ['шаг', 'шага', 'шагов'])}`;
  const durationMs = subtask?.durationMs ?? null;
  return [label, steps, durationMs === null ? null : formatDuration(durationMs)].filter(Boolean).join(' · ');
}
