/*
 * Reduces a skill or task call to a small record and words that record for the person. The label
 * and the failure line take only the record, so the tool's name, arguments and result are
 * interpreted once, in the reader.
 */
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { firstArgument, shortened } from './wording/phrases.ts';

/** Work that the agent handed over: to one of the person's skills, or to a helper. */
export interface SubagentCall {
  readonly kind: 'skill' | 'task';
  readonly name: string | null;
  readonly state: 'running' | 'done' | 'failed';
  /** In the engine's words. */
  readonly reason: string | null;
}

/**
 * Earlier keys win: a blank `name` with `skill: 'b'` gives "b".
 */
const NAME_KEYS = { skill: ['name', 'skill', 'description'], task: ['description'] } as const;

/** Null for a call of any other tool. */
export function readSubagentCall(
  { toolName, args, result, isError }: Pick<ToolCallPart, 'toolName' | 'args' | 'result' | 'isError'>,
  running: boolean,
): SubagentCall | null {
  if (toolName !== 'skill' && toolName !== 'task') return null;
  // `running` outranks `isError`. The reason is cut from the result in every state; the failure
  // line checks the state itself.
  return {
    kind: toolName,
    name: firstArgument(args, NAME_KEYS[toolName]),
    state: running ? 'running' : isError ? 'failed' : 'done',
    reason: engineReason(result ?? ''),
  };
}

const REASON_LIMIT = 200;

function engineReason(result: string): string | null {
  const line = result.split('\n').find((each) => each.trim() !== '');
  // Trimming comes first because the pattern is anchored: " ToolError: no" becomes "no", and a
  // bare "Error: " becomes empty, hence null.
  const reason = line?.trim().replace(/^[a-z]*Error:\s*/i, '');
  return reason ? shortened(reason, REASON_LIMIT) : null;
}

const WORDS = {
  skill: { noun: 'Навык', failed: 'не сработал', stopped: 'остановлен' },
  task: { noun: 'Подзадача', failed: 'не сработала', stopped: 'остановлена' },
} as const;
const STATES = { running: 'идёт', done: 'завершено', failed: 'прервано' } as const;

export const subagentLabel = ({ kind, state }: SubagentCall) => `${WORDS[kind].noun} — ${STATES[state]}`;

const ABORTED = 'Tool execution aborted';
const SKILL_NOT_FOUND = /^Skill "[^"]*" not found\b/;

/** The line under one that failed. */
export function subagentFailure({ kind, name, state, reason }: SubagentCall): string | null {
  if (state !== 'failed') return null;
  const { noun, failed, stopped } = WORDS[kind];
  const subject = name ? `${noun} «${name}»` : noun;
  // Must precede the general line, which would otherwise quote the engine's words.
  if (reason === ABORTED) return `${subject} ${stopped} вместе с ходом`;
  if (reason === null) return `${subject} ${failed}, причина неизвестна`;
  return SKILL_NOT_FOUND.test(reason) ? `${subject} не найден среди доступных` : `${subject} ${failed}: ${reason}`;
}
