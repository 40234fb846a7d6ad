/*
 * Answers a question by running the model step after step, with the tool calls of each step, until
 * a step asks for nothing more. Before a step it checks whether the last counted answer fills the
 * model's window, and has the conversation summed up if so; an overflow reported by the model
 * leads to a summary, too. Each step and each summary reads the conversation anew and writes an
 * answer of its own, so what one step saves is what the next one sees. Faults inside a step are
 * put into its message and thrown on as AnswerFailed.
 */
import { messageOf } from '../../../src/shared/message-of.ts';
import { compactionThreshold } from '../../../src/shared/model-limit.ts';
import {
  type CompactionContent,
  isAnswer,
  type MessageError,
  type ModelName,
  type PartContent,
} from '../conversations/conversation.ts';
import { saveUserMessage } from '../conversations/save-user-message.ts';
import { rulesOf } from '../permissions/permission-rules.ts';
import type { ToolServers } from '../tool-servers/tool-servers.ts';
import type { Toolbox } from '../tools/toolbox.ts';
import { type AskModelDeps, askModel } from './ask-model.ts';
import { askedAgain, forSummary, GO_ON, SUMMARY_REQUEST, SUMMARY_SYSTEM } from './conversation-summary.ts';
import { ModelFailure } from './model-failure.ts';
import { seenByModel } from './model-messages.ts';
import { type RunCallsDeps, runCalls } from './run-calls.ts';
import { systemText } from './system-text.ts';
import type { Question, Turn } from './turn.ts';
import { WrittenAnswer } from './written-answer.ts';

export interface AnsweringDeps extends AskModelDeps, RunCallsDeps {
  readonly toolServers: ToolServers;
  readonly toolbox: Toolbox;
}

/** An answer that ended early; its message holds the error, too. */
export class AnswerFailed extends Error {
  /**
   * Kept whole because the loop in answer tells an overflow from other failures by its name.
   */
  readonly error: MessageError;

  constructor(error: MessageError) {
    super(error.data.message);
    this.error = error;
  }
}

export interface Answering {
  /** Step after step of the model and its tools, until it has nothing more to do. */
  answer(turn: Turn, question: Question): Promise<void>;
  /** Has the model write a summary that stands for the conversation from then on. */
  compact(turn: Turn, model: ModelName, how: Omit<CompactionContent, 'type'>): Promise<void>;
}

export function createAnswering(deps: AnsweringDeps): Answering {
  const { configuration, conversations, toolbox, toolServers } = deps;

  // Judged by the last answer that has no error and is either a summary or has counted tokens; one
  // without a count leaves the earlier count in force. With a threshold of 750, a last answer of
  // 800 tokens means full. A summary as the last one means not full, or the conversation would be
  // summed up again at once. A model without a known limit is not full either.
  function isFull(sessionID: string, { modelID }: ModelName): boolean {
    const limit = configuration.model(modelID)?.limit;
    const answers = conversations.entriesSoFar(sessionID).filter(isAnswer);
    const last = answers.findLast(({ info }) => !info.error && (info.summary || info.tokens.total > 0))?.info;
    return Boolean(limit && last && !last.summary && last.tokens.total >= compactionThreshold(limit));
  }

  /** A question that the model is shown beside the summary isn't part of it, unless there is nothing else. */
  async function compact(
    turn: Turn,
    model: ModelName,
    how: Omit<CompactionContent, 'type'>,
    question = how.tail_start_id,
  ): Promise<void> {
    const { sessionID } = turn;
    // Read before the request is saved below, so the request isn't among the entries to sum up.
    const entries = seenByModel(conversations.entriesSoFar(sessionID));
    const place = entries.findIndex(({ info }) => info.id === question);
    // Of three entries with the question last, the first two are summed up. At place 0 the
    // question stays in, and at -1 there is nothing to take out.
    const summedUp = place > 0 ? entries.toSpliced(place, 1) : entries;
    const { info: request } = saveUserMessage(conversations, {
      sessionID,
      model,
      parts: [{ type: 'compaction', ...how }],
    });
    const beginning = { sessionID, parentID: request.id, agent: 'compaction', ...model, summary: true } as const;
    const answer = new WrittenAnswer(conversations, beginning);
    try {
      await askModel(deps, turn, {
        answer,
        entries: forSummary(summedUp),
        system: [SUMMARY_SYSTEM],
        tools: [],
        last: SUMMARY_REQUEST,
      });
      // Thrown inside the try, so a blank summary marks its message as failed. Finished, it would
      // stand for the whole conversation with nothing in it.
      if (answer.text.trim() === '') throw new Error('The model wrote no summary');
      answer.finish();
    } catch (fault) {
      throw failed(turn, answer, fault);
    }
  }

  /** One step of the model with the calls that it makes; true when it wants to go on. */
  async function takeStep(turn: Turn, question: Question, parentID: string, calls: string[]): Promise<boolean> {
    const { sessionID, signal } = turn;
    const session = conversations.session(sessionID)!;
    const { directory } = session;
    const agent = configuration.agent(directory, question.agent);
    // No answer has been begun at this point, so this leaves as a plain Error and not as
    // AnswerFailed.
    if (!agent) throw new Error(`There is no agent "${question.agent ?? 'by default'}"`);
    // The same list decides which tools are offered, goes into the system text and governs the
    // calls, so that the three agree.
    const rules = [...agent.rules, ...(session.permission ?? [])];
    const tools = toolbox.offered(rules);
    const entries = seenByModel(conversations.entriesSoFar(sessionID));
    const system = systemText({ configuration, toolServers, directory, agent, rules, words: question.system });
    const answer = new WrittenAnswer(conversations, { sessionID, parentID, agent: agent.name, ...question.model });
    try {
      const written = await askModel(deps, turn, { answer, entries, system, tools });
      const limit = configuration.model(question.model.modelID)?.limit ?? null;
      const step = { session, agent: agent.name, rules, tools, limit, signal, history: calls };
      const refused = await runCalls(deps, step, written);
      // A stop during the calls must not end in a finished answer; thrown here, it reaches the
      // catch below and is recorded as an abort.
      signal.throwIfAborted();
      answer.finish();
      // No calls means that the model is done. With two calls of which one counts as refused, the
      // work goes on only if the configuration says so.
      return written.length > 0 && (!refused || configuration.continuesAfterRefusal);
    } catch (fault) {
      throw failed(turn, answer, fault);
    }
  }

  return {
    compact,
    async answer(turn, question) {
      const { sessionID } = turn;
      const { model, tools } = question;
      // A table of { write: false, edit: true } becomes deny for write and allow for edit and
      // takes the place of the session's permission. A question without a table leaves the one set
      // before it in force.
      if (tools) {
        const table = Object.entries(tools).map(([tool, on]) => [tool, on ? 'allow' : 'deny'] as const);
        conversations.change(sessionID, { permission: rulesOf(Object.fromEntries(table)) });
      }
      // One array for all steps of the answer, handed to runCalls as its history, so that a call
      // can be compared with those of earlier steps.
      const calls: string[] = [];
      let parentID = question.info.id;
      let steps = 0;
      let overflowed = false;
      // Moves parentID on, so that later answers belong to the message said last.
      const say = (parts: readonly PartContent[]) => {
        parentID = saveUserMessage(conversations, { sessionID, model, parts }).info.id;
      };
      const sumUpWork = async () => {
        // No question is kept out here: the work so far goes into the summary, and a synthetic
        // message gives the model something to answer.
        await compact(turn, model, { auto: true });
        say([{ type: 'text', text: GO_ON, synthetic: true }]);
      };
      // A step that throws leaves goesOn true, so an overflow that was dealt with leads to another
      // step. That step has a higher count, and the question is no longer treated as untouched.
      for (let goesOn = true; goesOn; steps += 1) {
        if (isFull(sessionID, model)) {
          // A question that nothing was done for yet stays as it is; work under way is part of the summary.
          if (steps === 0) await compact(turn, model, { auto: true, tail_start_id: parentID });
          else await sumUpWork();
        }
        try {
          goesOn = await takeStep(turn, question, parentID, calls);
          overflowed = false;
        } catch (fault) {
          // Two overflows in a row end the turn, since a summary hasn't helped; a step that
          // succeeds in between clears the flag.
          if (!(fault instanceof AnswerFailed) || fault.error.name !== 'ContextOverflowError' || overflowed)
            throw fault;
          overflowed = true;
          // Asked again, the question would have its work done again, too.
          if (steps > 0) await sumUpWork();
          else {
            // The question is named only as the last argument, not as tail_start_id: it is left
            // out of the summary and then said again in the form that askedAgain gives it.
            await compact(turn, model, { auto: true, overflow: true }, parentID);
            say(askedAgain(question.parts, configuration.model(model.modelID)?.limit ?? null));
          }
        }
      }
    },
  };
}

/**
 * The message gets the error before it is thrown, so that whoever reads the conversation finds
 * what the caller catches.
 */
function failed({ signal }: Turn, answer: WrittenAnswer, fault: unknown): AnswerFailed {
  const error = errorOf(signal, fault);
  answer.fail(error);
  return new AnswerFailed(error);
}

function errorOf(signal: AbortSignal, fault: unknown): MessageError {
  // Checked first because a stop makes other things fail, and their faults would hide the real
  // reason.
  if (signal.aborted) return { name: 'MessageAbortedError', data: { message: 'The turn was stopped' } };
  if (fault instanceof ModelFailure) return fault.error;
  // Only unexpected faults get this far; stops and failures of the model have returned above.
  console.error(fault);
  return { name: 'UnknownError', data: { message: messageOf(fault) } };
}
