/*
 * Runs the tool calls that the model wrote in one step and records how each goes. A call moves
 * from running to one final state, completed, failed or aborted, and every change is saved to the
 * conversation. On the way it passes the plugins' hook, the check for repeated calls and whatever
 * permission the tool asks for. Calls of a step share only `history`, so a failing one doesn't
 * stop its neighbours.
 */
import type { JsonObject } from '../../../src/contract/json-object.ts';
import { jsonObjectIn } from '../../../src/shared/json-object-in.ts';
import { messageOf } from '../../../src/shared/message-of.ts';
import type { ModelLimit } from '../../../src/shared/model-limit.ts';
import type { Session, ToolState } from '../conversations/conversation.ts';
import type { Conversations } from '../conversations/conversations.ts';
import { type PermissionDesk, PermissionRefused } from '../permissions/permission-desk.ts';
import type { PermissionRule } from '../permissions/permission-rules.ts';
import type { Plugins } from '../plugins/plugin-hooks.ts';
import type { EngineTool, ToolAnswer, ToolCall } from '../tools/engine-tool.ts';
import { cutToShare } from './window-share.ts';
import { abortedState, type WrittenCall } from './written-answer.ts';

/** So many same calls in a row look like a model that goes round in circles. */
const SAME_IN_A_ROW = 3;

export interface RunCallsDeps {
  readonly conversations: Conversations;
  readonly permissions: PermissionDesk;
  readonly plugins: Plugins;
}

interface CallsOfStep {
  readonly session: Session;
  readonly agent: string;
  readonly rules: readonly PermissionRule[];
  readonly tools: readonly EngineTool[];
  /** Of the model that the answers are for. */
  readonly limit: ModelLimit | null;
  readonly signal: AbortSignal;
  /** Every call of the turn so far, oldest first; this step's are added to it. */
  readonly history: string[];
}

/** Runs the calls of one step side by side; true when the person refused one without a word on how to go on. */
export async function runCalls(
  deps: RunCallsDeps,
  step: CallsOfStep,
  written: readonly WrittenCall[],
): Promise<boolean> {
  // `runCall` turns the faults of a tool into a saved state instead of rejecting, so this waits
  // for all calls to end.
  const refusals = await Promise.all(written.map((call) => runCall(deps, step, call)));
  return refusals.includes(true);
}

async function runCall(
  { conversations, permissions, plugins }: RunCallsDeps,
  { session, agent, rules, tools, limit, signal, history }: CallsOfStep,
  { part, args }: WrittenCall,
): Promise<boolean> {
  const { tool: toolID, sessionID, messageID, callID } = part;
  const { projectID, directory } = session;
  const start = Date.now();
  // Empty arguments count as an empty object. Other text that isn't an object is refused in
  // `execute`, and the call is then recorded with `{}` as its input.
  const written = jsonObjectIn(args || '{}');
  let input = written ?? {};
  let live: { readonly title?: string; readonly metadata?: JsonObject } = {};
  let over = false;
  const save = (state: ToolState) => {
    // A tool that was left behind after an abort may still call `show`. Once the call is over this
    // does nothing, or the final state would turn back into a running one.
    if (!over) conversations.savePart({ ...part, state });
  };
  const saveRunning = () => save({ status: 'running', input, ...live, time: { start } });
  const end = (state: ToolState) => {
    // Saved first: with `over` already set, the final state itself would be dropped.
    save(state);
    over = true;
  };

  const call: ToolCall = {
    sessionID,
    messageID,
    callID,
    agent,
    directory,
    abort: signal,
    ask: (question) =>
      permissions.ask({ sessionID, projectID, directory, tool: { messageID, callID }, rules, abort: signal }, question),
    show(shown) {
      // A later `show` with only metadata keeps the earlier title, but its metadata replaces the
      // earlier metadata whole.
      live = { ...live, ...shown };
      saveRunning();
    },
  };

  // This runs before the first await, so that calls of one step enter the history in the order
  // they were written, although they run side by side.
  history.push(`${toolID} ${args}`);
  const same = history.slice(-SAME_IN_A_ROW);
  // Tool and argument text must both match. After "read A", "read A" a third "read A" makes this
  // true, while "read B" in between starts the row anew.
  const goesRoundInCircles = same.length === SAME_IN_A_ROW && new Set(same).size === 1;

  const execute = async (): Promise<ToolAnswer> => {
    const tool = tools.find(({ id }) => id === toolID);
    if (!tool) throw new Error(`There is no tool "${toolID}". Use one of the tools that you were given.`);
    if (!written) throw new Error('The arguments are not a JSON object. Write the call again.');
    const output = { args: input };
    await plugins.run('tool.execute.before', { tool: toolID, sessionID, callID }, output);
    // The hook may have taken a while. Without this check a tool could still start after its call
    // was recorded as aborted.
    signal.throwIfAborted();
    // The hook may have put other arguments in place, and these are what is saved, shown and
    // executed from here on.
    input = output.args;
    // The application reads the arguments here when a permission is asked for.
    saveRunning();
    if (goesRoundInCircles) {
      const metadata = { tool: toolID, input };
      // A refusal throws, so the tool isn't executed and the call ends in the catch below.
      await call.ask({ permission: 'doom_loop', patterns: [toolID], always: [toolID], metadata });
    }
    return tool.execute(input, call);
  };

  try {
    const {
      output: whole,
      title = live.title ?? '',
      metadata = live.metadata ?? {},
      attachments,
    } = await untilAborted(signal, execute());
    const time = { start, end: Date.now() };
    const output = cutToShare(whole, limit);
    end({ status: 'completed', input, output, title, metadata, ...(attachments && { attachments }), time });
    return false;
  } catch (fault) {
    // An abort takes precedence over the fault's own message, whichever of the two came first.
    if (signal.aborted) end(abortedState(input, live.metadata, start));
    else {
      const time = { start, end: Date.now() };
      const { metadata } = live;
      end({ status: 'error', input, error: cutToShare(messageOf(fault), limit), ...(metadata && { metadata }), time });
    }
    // A refusal with a message isn't counted: its text is saved as the error, from which the model
    // can go on.
    return fault instanceof PermissionRefused && !fault.hasMessage;
  }
}

/** A tool that doesn't heed the stop isn't waited for. */
function untilAborted<Value>(signal: AbortSignal, work: Promise<Value>): Promise<Value> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal.reason);
    signal.addEventListener('abort', stop, { once: true });
    // An already aborted signal fires no further event, so it is checked by hand. What `work`
    // yields later is ignored, and its rejection still counts as handled.
    if (signal.aborted) stop();
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop));
  });
}
