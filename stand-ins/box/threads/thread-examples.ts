/*
 * Fills a member's account with example chats by the same path as real ones: each description
 * becomes a checkpoint, which is applied and then edited. The groups are made first, since the
 * edit needs their ids. Times are counted back from now, so the chats keep their age whenever the
 * examples are added.
 */
import { orvantaMetadata } from '../../../src/contract/chat-metadata.ts';
import { CheckpointEnvelope } from '../../../src/contract/checkpoint.ts';
import type { Entry, PartContent, Session } from '../../engine/conversations/conversation.ts';
import { identifier } from '../../engine/conversations/identifier.ts';
import { ENGINE_VERSION } from '../../engine/protocol.ts';
import type { BoxParts, ExamplePeople } from '../box-parts.ts';
import { editThread } from './edit-thread.ts';
import { EXAMPLE_CHATS, EXAMPLE_GROUPS, type ExampleChat } from './example-chats.ts';
import { MANY_CHATS_GROUPS, manyChats } from './many-chats.ts';
import { applyCheckpoint } from './save-checkpoint.ts';
import { addThreadGroup } from './thread-group-routes.ts';
import { findThread } from './thread-view.ts';

const MINUTE_MS = 60_000;
const TURN_MS = 3 * MINUTE_MS;
/**
 * Must stay shorter than a turn, or an answer would begin before its question.
 */
const ANSWER_MS = 20_000;
const MODEL = { providerID: 'orvanta', modelID: 'practice' };
const OFFICE = { id: 'example-computer', platform: 'win32', name: 'Рабочий компьютер' } as const;
const LAPTOP = { id: 'example-laptop', platform: 'darwin', name: 'Ноутбук' } as const;
type Device = typeof OFFICE | typeof LAPTOP;

/** Chats that the member has had on another computer. */
export function addThreadExamples({ database }: BoxParts, { member }: ExamplePeople): void {
  const add = chatAdder(database, member, EXAMPLE_GROUPS);
  for (const chat of EXAMPLE_CHATS) add(chat, OFFICE);
}

/** As many as somebody has after a year, on two computers. */
export function addManyChats({ database }: BoxParts, { member }: ExamplePeople, count: number): void {
  const add = chatAdder(database, member, MANY_CHATS_GROUPS);
  // Chats 1, 5, 9 and so on come from the laptop, the others from the office computer.
  for (const [number, chat] of manyChats(count).entries()) add(chat, number % 4 === 1 ? LAPTOP : OFFICE);
}

/**
 * Makes the groups once, in the order given, and returns a function that adds chats to them. Each
 * call of chatAdder makes new groups, so one adder should serve a whole run.
 */
function chatAdder(
  database: BoxParts['database'],
  member: ExamplePeople['member'],
  named: readonly Parameters<typeof addThreadGroup>[2][],
): (chat: ExampleChat, device: Device) => void {
  const groups = new Map(named.map((group) => [group.name, addThreadGroup(database, member.id, group).id]));
  return (chat, device) => {
    const { thread_id } = applyCheckpoint(database, member.id, checkpointOf(chat, device))!;
    // A chat without a group, or with a name that isn't among the groups made, gets null.
    const group_id = groups.get(chat.group ?? '') ?? null;
    // The thread is read after the checkpoint is applied, so the edit starts from the saved row.
    // The chat's own edit comes last and can override the group.
    editThread(database, findThread(database, member.id, thread_id)!, { group_id, ...chat.edit });
  };
}

/** As the application sends a chat that its engine has kept in the chat's own folder. */
function checkpointOf({ title, minutesAgo, turns }: ExampleChat, device: Device): CheckpointEnvelope {
  const updated = Date.now() - minutesAgo * MINUTE_MS;
  // The last turn ends exactly at updated: a chat of 2 turns from 10 minutes ago was created 16
  // minutes ago.
  const created = updated - turns.length * TURN_MS;
  const session: Omit<Session, 'directory'> = {
    id: identifier('ses'),
    projectID: 'global',
    title,
    version: ENGINE_VERSION,
    metadata: { ...orvantaMetadata(null) },
    time: { created, updated },
  };
  // Gives each part its own id and ties it to both its message and its session.
  const entry = (info: Entry['info'], contents: readonly PartContent[]): Entry => ({
    info,
    parts: contents.map((content) => ({
      id: identifier('prt'),
      sessionID: session.id,
      messageID: info.id,
      ...content,
    })),
  });
  // Turns follow without a gap. Counted from created, the first question is asked at 0 s and
  // answered from 160 s to 180 s, and the second is asked at 180 s. The token counts are simply
  // text lengths in characters.
  const entries = turns.flatMap(({ question, picture, answer }, index) => {
    const asked = created + index * TURN_MS;
    const completed = created + (index + 1) * TURN_MS;
    const place = { sessionID: session.id };
    const questionID = identifier('msg');
    return [
      entry({ id: questionID, ...place, role: 'user', time: { created: asked }, model: MODEL }, [
        { type: 'text', text: question },
        ...(picture ? [{ type: 'file' as const, ...picture }] : []),
      ]),
      entry(
        {
          id: identifier('msg'),
          ...place,
          role: 'assistant',
          parentID: questionID,
          agent: 'orvanta',
          ...MODEL,
          time: { created: completed - ANSWER_MS, completed },
          tokens: {
            total: question.length + answer.length,
            input: question.length,
            output: answer.length,
            reasoning: 0,
            cache: { read: 0, write: 0 },
          },
        },
        [{ type: 'text', text: answer, time: { start: completed - ANSWER_MS, end: completed } }],
      ),
    ];
  });
  // The contract's own parser reads the envelope before it is applied, as the example is put
  // together by hand.
  return CheckpointEnvelope.parse({
    device,
    files: [],
    thread: { raw: session, origin_device_id: device.id, execution_target: 'local' },
    messages: entries.map(({ info }) => ({ raw: info, message_skills: [] })),
    parts: entries.flatMap(({ parts }) => parts.map((raw) => ({ raw }))),
  });
}
