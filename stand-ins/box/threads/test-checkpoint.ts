/*
 * Builds a checkpoint from a short description of a chat and fills in what is left out, so a test
 * names just what matters to it. Messages and their texts become two flat lists, tied together by
 * message id.
 */
import type { CheckpointEnvelope } from '../../../src/contract/checkpoint.ts';

interface TestMessage {
  readonly id: string;
  readonly role?: 'user' | 'assistant';
  readonly at?: number;
  /** One part each. */
  readonly texts?: readonly string[];
  /**
   * Such a message is sent with its id and this mark alone; its role and time are left out.
   */
  readonly removed?: true;
}

interface TestChat {
  readonly title?: string;
  readonly created?: number;
  readonly updated?: number;
  readonly messages?: readonly TestMessage[];
  /**
   * Spread last, so a field given here replaces the default as a whole, raw included.
   */
  readonly thread?: Partial<CheckpointEnvelope['thread']>;
}

/** A checkpoint as a device sends it after a turn. */
export function testCheckpoint(id: string, chat: TestChat = {}): CheckpointEnvelope {
  // The defaults lean on each other: without updated the chat was updated when created, and a
  // message without at gets that time too.
  const { title = id, created = 1000, updated = created, messages = [], thread } = chat;
  return {
    device: { id: 'laptop', platform: 'linux', name: 'Ноутбук' },
    files: [],
    thread: {
      raw: { id, title, time: { created, updated } },
      origin_device_id: 'laptop',
      execution_target: 'local',
      ...thread,
    },
    messages: messages.map(({ id, role = 'user', at = created, removed }) =>
      removed
        ? { raw: { id }, message_skills: [], removed }
        : { raw: { id, role, time: { created: at } }, message_skills: [] },
    ),
    parts: messages.flatMap(({ id: messageID, texts = [] }) =>
      texts.map((text, index) => ({ raw: { id: `${messageID}-${index}`, messageID, type: 'text', text } })),
    ),
  };
}
