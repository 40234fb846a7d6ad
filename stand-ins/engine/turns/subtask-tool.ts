/*
 * Lets the model hand work to a helper that runs in a child conversation of the calling one. A
 * call is checked against the configured helpers and put to the permission question, then begins a
 * new child or goes on with an earlier one. The prompt goes through the turns, and the call waits
 * until that work has ended. The text of the child's last ended answer becomes the output,
 * together with the id that a later call can pass back.
 */
import { z } from 'zod';
import type { EngineConfiguration } from '../configuration/engine-configuration.ts';
import { isAnswer, type Session } from '../conversations/conversation.ts';
import type { Conversations } from '../conversations/conversations.ts';
import { defineTool, type EngineTool, type ToolCall } from '../tools/engine-tool.ts';
import type { Turns } from './turns.ts';

/** The application finds the chat of a subtask over this many steps and no more. */
const DEEPEST = 7;

interface SubtaskToolDeps {
  readonly configuration: EngineConfiguration;
  readonly conversations: Conversations;
  /** Asked for at the first call: the turns need this tool to be made. */
  readonly turns: () => Turns;
}

/** Hands work to a conversation of its own, whose events and permissions the person sees like the chat's. */
export function subtaskTool({ configuration, conversations, turns }: SubtaskToolDeps): EngineTool {
  function begin({ sessionID, directory }: ToolCall, title: string): Session {
    // Counts the steps from the new subtask up to the chat. A call from the chat itself gives 1
    // and one from its direct subtask gives 2. A caller six steps down gives 7 and still passes;
    // one level deeper gives 8 and throws.
    let depth = 1;
    let parent = conversations.session(sessionID);
    for (; parent?.parentID; depth += 1) parent = conversations.session(parent.parentID);
    if (depth > DEEPEST) throw new Error('Subtasks nest too deep here. Do this part of the work yourself.');
    const { permission = [] } = conversations.session(sessionID)!;
    return conversations.begin({ directory, title, permission, parentID: sessionID });
  }

  return defineTool({
    id: 'task',
    description:
      'Gives a self-contained part of the work to a helper who sees nothing of this conversation, and returns the final answer. Several calls in one step run side by side. Put everything the helper must know into the prompt.',
    args: {
      description: z.string().describe('What it is about, in three to five words, for the person'),
      prompt: z.string().describe('The whole task'),
      subagent_type: z.string().default('general').describe('The kind of helper'),
      task_id: z.string().optional().describe('Goes on with an earlier subtask, by the id that its result named'),
    },
    async execute({ description, prompt, subagent_type: agent, task_id: id }, call) {
      const names = configuration.subagents(call.directory).map(({ name }) => name);
      if (!names.includes(agent)) throw new Error(`There is no helper "${agent}". Choose one of: ${names.join(', ')}.`);
      // Comes before begin, so no new conversation exists until the question is settled.
      await call.ask({ permission: 'task', patterns: [agent], always: ['*'], metadata: { description, agent } });
      const subtask = id ? conversations.session(id) : begin(call, description);
      // An unknown id finds nothing and a chat of its own has no parent, so neither can be gone on
      // with here. A subtask just begun passes, as its parent is the caller.
      if (!subtask?.parentID) throw new Error(`There is no subtask ${id}. Start a new one without task_id.`);
      call.show({ title: description, metadata: { sessionId: subtask.id } });

      // The helper runs on the same model as the message that made this call.
      const step = conversations.entries(call.sessionID).find(({ info }) => info.id === call.messageID);
      if (!step || !isAnswer(step)) throw new Error('The conversation that began this subtask is gone.');
      const { providerID, modelID } = step.info;
      const stop = () => void turns().stop(subtask.id);
      call.abort.addEventListener('abort', stop, { once: true });
      const parts = [{ type: 'text', text: prompt }] as const;
      const failure = await turns().ask(subtask.id, { model: { providerID, modelID }, agent, parts });
      // A failed run comes back as a value and not as a rejection, so the listener is taken off
      // before the throw below.
      call.abort.removeEventListener('abort', stop);
      if (failure) throw new Error(`The subtask ended early: ${failure.data.message}`);

      // Another call may have the subtask at work again already.
      const answers = conversations.entries(subtask.id).filter(isAnswer);
      // An answer still being written has no completion time and is passed over.
      const answer = answers.findLast(({ info }) => info.time.completed);
      const text = answer?.parts.findLast((part) => part.type === 'text');
      return {
        title: description,
        metadata: { sessionId: subtask.id },
        output: `${text?.type === 'text' ? text.text : 'The subtask ended without a word.'}\n\n(task_id: ${subtask.id})`,
      };
    },
  });
}
