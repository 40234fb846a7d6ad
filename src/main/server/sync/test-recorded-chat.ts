/*
 * Builds chat records from a short notation without a clock or chance, so the same arguments give
 * the same ids and times. A message's name serves as its id, and messages and parts repeat the
 * session's id. Times count up from 1000: three messages get 1000, 1001 and 1002, and the
 * session's default update time is 1003, later than all of them.
 */
import type { Entry, PartContent, Session } from '../../../../stand-ins/engine/conversations/conversation.ts';

export interface RecordedChat {
  readonly session: Session;
  readonly messages: readonly Entry[];
}

interface ChatOptions {
  readonly directory?: string;
  readonly metadata?: Session['metadata'];
  readonly updated?: number;
  readonly parentID?: string;
}

/** A chat in the engine's records: for each name a message with these parts, or with its name as its text. */
export function recordedChat(
  id: string,
  messages: readonly (string | readonly [name: string, ...parts: PartContent[]])[],
  { directory = '/home/anna/work', metadata = {}, updated = 1000 + messages.length, ...origin }: ChatOptions = {},
): RecordedChat {
  return {
    session: {
      id,
      ...origin,
      projectID: 'global',
      directory,
      title: 'Отчёт',
      version: '1.18.4',
      metadata,
      time: { created: 1000, updated },
    },
    messages: messages.map((message, index) => {
      const [name, ...parts] = typeof message === 'string' ? [message] : message;
      const contents: readonly PartContent[] = parts.length > 0 ? parts : [{ type: 'text', text: name }];
      // The part's own fields are spread last, so an `id` in them would replace the one made here,
      // such as `a-0` for the first part of `a`.
      return {
        info: {
          id: name,
          sessionID: id,
          role: 'user',
          time: { created: 1000 + index },
          model: { providerID: 'orvanta', modelID: 'standard' },
        },
        parts: contents.map((part, place) => ({ id: `${name}-${place}`, sessionID: id, messageID: name, ...part })),
      };
    }),
  };
}
