/*
 * Puts chats on the test server the way a device would, by sending a checkpoint for each id in
 * turn. The ids of message and part are derived from the chat's id, so chats don't collide. A
 * failed checkpoint throws at once, and the chats sent before it stay on the server.
 */
import type { CheckpointEnvelope } from '../../../contract/checkpoint.ts';
import { askBox, type BoxAccess } from '../box-fetch.ts';

/** The server holds these chats from now on, each with one message. */
export async function mirrorChats(access: BoxAccess, ids: readonly string[]): Promise<void> {
  for (const id of ids) {
    const body: CheckpointEnvelope = {
      device: { id: 'device-1', platform: 'linux' },
      files: [],
      thread: {
        raw: { id, title: `Chat ${id}`, time: { created: 1, updated: 1 } },
        origin_device_id: 'device-1',
        execution_target: 'local',
      },
      messages: [{ raw: { id: `${id}-1`, role: 'user', time: { created: 1 } }, message_skills: [] }],
      parts: [{ raw: { id: `${id}-1-1`, messageID: `${id}-1`, type: 'text', text: `Words of ${id}` } }],
    };
    const answer = await askBox(access, { method: 'POST', path: '/v1/ingest/checkpoint', json: body });
    if (answer.outcome !== 'response' || !answer.ok) throw new Error(`No checkpoint: ${JSON.stringify(answer)}`);
  }
}
