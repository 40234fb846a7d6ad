/*
 * Puts a tool's wording into the label of its step, by how the call went.
 */
import type { ToolWording } from './tool-wording.ts';
import type { StepStatus } from './turn-step.ts';

export const isFailed = (status: StepStatus) => status === 'failed-continued' || status === 'failed-final';

export function stepLabel({ present, past }: ToolWording, status: StepStatus, turnStopped = false): string {
  if (isFailed(status)) return `${present} — не удалось`;
  // Only a cancelled step mentions the stopped turn; for other statuses the flag changes nothing.
  if (status === 'cancelled') return `${present} — не выполнено${turnStopped ? ' — ход остановлен' : ''}`;
  return status === 'done' ? past : present;
}

/** Of a call that a connector refused. */
export const refusedLabel = ({ present }: ToolWording) => `${present} — нет доступа`;
