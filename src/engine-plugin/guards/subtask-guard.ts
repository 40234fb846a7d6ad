/*
 * Stands before a call that takes up an earlier subtask: returning lets the call go on, and every
 * refusal is a thrown Error. The order matters: first the subtask's chat is compared with the
 * caller's, and only then are rules written to the subtask, so a foreign one is never changed.
 * When a lookup or the write fails, the call is refused as well.
 */
import type { JsonObject } from '../../contract/json-object.ts';
import { GATEWAY_PREFIX } from '../../contract/tool-names.ts';
import {
  addRules,
  chatOf,
  type EngineClient,
  type PermissionRule,
  readConversation,
  SESSION_CHECK_MS,
} from '../engine-conversations.ts';

const CONNECTORS_ASK: PermissionRule = { permission: `${GATEWAY_PREFIX}*`, pattern: '*', action: 'ask' };

const FOREIGN_SUBTASK_REFUSED =
  'This task_id is not a subtask of this chat. Continue only subtasks started in this chat, or start a new one without task_id.';
const SUBTASK_UNCHECKED = 'Orvanta could not check which chat this task_id belongs to. Try again in a moment.';
const SUBTASK_RULES_UNSET =
  "Orvanta could not carry this turn's tool rules over to the subtask. Try again in a moment.";

/** Before a subtask is taken up again: only one of this chat, and under the rules of this turn. */
export async function guardSubtask(client: EngineClient, sessionID: string, args: JsonObject): Promise<void> {
  const taskID = args.task_id;
  // Without a task_id there is no earlier subtask to check.
  if (typeof taskID !== 'string' || taskID === '') return;
  // A failed lookup becomes null, not false, so the model hears "try again" instead of "foreign".
  // Null must be tested first, since !null is true too.
  const own = await subtaskOfThisChat(client, taskID, sessionID).catch(() => null);
  if (own === null) throw new Error(SUBTASK_UNCHECKED);
  if (!own) throw new Error(FOREIGN_SUBTASK_REFUSED);
  const carried = await carryTurnRules(client, sessionID, taskID).catch(() => false);
  if (!carried) throw new Error(SUBTASK_RULES_UNSET);
}

/** Null when nobody can tell. */
async function subtaskOfThisChat(client: EngineClient, taskID: string, sessionID: string): Promise<boolean | null> {
  const signal = AbortSignal.timeout(SESSION_CHECK_MS);
  const subtask = await readConversation(client, taskID, signal);
  if (!subtask.ok) return subtask.reason === 'absent' ? false : null;
  const [owner, chat] = await Promise.all([chatOf(client, taskID, signal), chatOf(client, sessionID, signal)]);
  return owner === chat;
}

async function carryTurnRules(client: EngineClient, sessionID: string, taskID: string): Promise<boolean> {
  const signal = AbortSignal.timeout(SESSION_CHECK_MS);
  const [turn, subtask] = await Promise.all([
    readConversation(client, sessionID, signal),
    readConversation(client, taskID, signal),
  ]);
  if (!turn.ok || !subtask.ok) return false;
  const rules = rulesToCarry(turn.value.permission ?? [], subtask.value.permission ?? []);
  // With nothing to write, the rules count as carried.
  return rules.length === 0 || addRules(client, taskID, rules, signal);
}

/** The turn's rules that the subtask lacks or has otherwise. Connectors are asked about in any case. */
export function rulesToCarry(turn: readonly PermissionRule[], subtask: readonly PermissionRule[]): PermissionRule[] {
  // The last rule for a permission and pattern counts. If the turn holds allow and then ask for
  // one pair and the subtask holds allow, the allow is passed over as outdated and ask is carried.
  const carried = turn.filter(
    (rule) => lastLike(turn, rule) === rule && lastLike(subtask, rule)?.action !== rule.action,
  );
  const connectors = subtask.findLast(({ permission }) => permission === CONNECTORS_ASK.permission);
  // Put last, so that it outranks a carried rule for the same connectors.
  return connectors && connectors.action !== 'ask' ? [...carried, CONNECTORS_ASK] : carried;
}

const lastLike = (rules: readonly PermissionRule[], { permission, pattern }: PermissionRule) =>
  rules.findLast((rule) => rule.permission === permission && rule.pattern === pattern);
