/*
 * Turns a chat read from the engine into the envelope that the server takes in, and reshapes such
 * envelopes. Building one flattens the parts of the messages into a single list and collects the
 * files they carry; a deleted chat goes the same way, with no messages and a removal mark. The
 * functions that add message removals or halve an envelope work on a finished one and leave it
 * unchanged. Halving keeps the parts and files beside the messages they belong to.
 */
import { plantedPreset } from '../../../contract/chat-metadata.ts';
import {
  type CheckpointDevice,
  type CheckpointEnvelope,
  type CheckpointFile,
  type CheckpointMessage,
  type CheckpointPart,
  type CheckpointThread,
  MAX_MESSAGE_SKILLS,
} from '../../../contract/checkpoint.ts';
import { opencodeIdSchema } from '../../../contract/fields.ts';
import { asJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import { fileFromDataUrl } from './attached-file.ts';
import { breathe } from './breathe.ts';
import type { EngineThread } from './engine-thread.ts';
import type { ForkLink } from './fork-store.ts';

const SKILL_TOOL = 'skill';
const SUBAGENT_TOOL = 'task';
/** The engine's own tools; every other one comes from a connector or from the application. */
const ENGINE_TOOL_IDS: ReadonlySet<string> = new Set([
  'invalid',
  'question',
  'bash',
  'read',
  'glob',
  'grep',
  'edit',
  'write',
  SUBAGENT_TOOL,
  'webfetch',
  'todowrite',
  'websearch',
  SKILL_TOOL,
  'apply_patch',
]);

/** The whole chat, as the engine keeps it, for the server. The engine's records are sent as they are, unchecked. */
export async function buildEnvelope(
  { session, messages }: EngineThread,
  device: CheckpointDevice,
  fork: ForkLink | null,
  { removed = false } = {},
): Promise<CheckpointEnvelope> {
  // Keyed by file id, so a picture attached twice is listed once, while both part records point to
  // it through file_sha256.
  const files = new Map<string, CheckpointFile>();
  const partRecords: CheckpointPart[] = [];
  for (const part of messages.flatMap(({ parts }) => parts)) {
    const { type, tool, url, mime } = asJsonObject(part);
    const file = type === 'file' && typeof url === 'string' ? await fileFromDataUrl(url) : null;
    if (file && !files.has(file.id)) {
      // The type that the part names wins; a missing or empty one gives way to the type found in
      // the data URL. The first part that carries a file settles this for later ones.
      const shownMime = typeof mime === 'string' && mime !== '' ? mime : file.mime;
      files.set(file.id, { id: file.id, mime: shownMime, size_bytes: file.size, storage_backend: 'local' });
    }
    const kind = type === 'tool' ? toolKind(tool) : null;
    partRecords.push({
      raw: part as CheckpointPart['raw'],
      ...(kind && { tool_kind: kind }),
      ...(file && { file_sha256: file.id }),
    });
    await breathe();
  }
  return {
    device,
    files: [...files.values()],
    thread: { ...threadRecord(session, device, fork), ...(removed && { removed }) },
    messages: messages.map(({ info, parts }) => ({
      raw: info as CheckpointMessage['raw'],
      message_skills: skillsOf(parts),
    })),
    parts: partRecords,
  };
}

/** Tells the server that the chat is deleted. */
export function buildTombstone(threadID: string, device: CheckpointDevice): Promise<CheckpointEnvelope> {
  return buildEnvelope({ session: { id: threadID }, messages: [] }, device, null, { removed: true });
}

/** Has the server remove those of the messages that the chat no longer has. */
export function withMessageTombstones(envelope: CheckpointEnvelope, heldMessageIds: Iterable<string>) {
  // Starts from the ids the server may hold and strikes out those still in the chat. With m1, m2
  // and m3 held and a chat of m1 and m4, removals of m2 and m3 are appended.
  const gone = new Set(heldMessageIds);
  for (const { raw } of envelope.messages) gone.delete(raw.id);
  if (gone.size === 0) return envelope;
  const tombstones = [...gone].map((id) => ({ raw: { id }, message_skills: [], removed: true }));
  return { ...envelope, messages: [...envelope.messages, ...tombstones] };
}

/** Two halves of an envelope that is too large, or the envelope itself when it can't be cut. */
export function sliceByMessages(envelope: CheckpointEnvelope): readonly CheckpointEnvelope[] {
  const { messages } = envelope;
  if (messages.length <= 1) return [envelope];
  // Five messages give three and two. From two messages on neither half is empty, so repeated
  // halving ends at single messages.
  const middle = Math.ceil(messages.length / 2);
  return [messages.slice(0, middle), messages.slice(middle)].map((half) => {
    const ids = new Set(half.map(({ raw }) => raw.id));
    const parts = envelope.parts.filter(({ raw }) => ids.has(raw.messageID));
    // A file used in both halves goes with both. Parts without a file put undefined into the set,
    // which matches no file.
    const fileIds = new Set(parts.map(({ file_sha256 }) => file_sha256));
    return { ...envelope, files: envelope.files.filter(({ id }) => fileIds.has(id)), messages: half, parts };
  });
}

function threadRecord(session: JsonObject, device: CheckpointDevice, fork: ForkLink | null): CheckpointThread {
  const { parentID, metadata } = session;
  const preset = plantedPreset(metadata);
  return {
    raw: session as CheckpointThread['raw'],
    origin_device_id: device.id,
    execution_target: 'local',
    ...(typeof parentID === 'string' && parentID !== '' && { parent_thread_id: parentID }),
    ...(fork && { forked_from_thread_id: fork.forkedFromThreadId, forked_from_message_id: fork.forkedFromMessageId }),
    ...(preset && { preset_id: preset.id, preset_sites: preset.sites }),
  };
}

/**
 * The skill and subagent tools are in the engine's set too, so they have to be told apart before
 * it is asked. Null makes the caller leave tool_kind out.
 */
function toolKind(tool: unknown): CheckpointPart['tool_kind'] | null {
  if (tool === SKILL_TOOL) return 'skill';
  if (tool === SUBAGENT_TOOL) return 'subagent';
  return typeof tool === 'string' && ENGINE_TOOL_IDS.has(tool) ? 'builtin' : null;
}

function skillsOf(parts: readonly unknown[]): string[] {
  const names = parts.flatMap((part) => {
    const { type, tool, state } = asJsonObject(part);
    if (type !== 'tool' || tool !== SKILL_TOOL) return [];
    const { name } = asJsonObject(asJsonObject(state).input);
    const skill = opencodeIdSchema.safeParse(typeof name === 'string' ? name.trim() : null);
    return skill.success ? [skill.data] : [];
  });
  // Repeats go before the cut, so that a skill used many times takes one place; the order of first
  // use stays.
  return [...new Set(names)].slice(0, MAX_MESSAGE_SKILLS);
}
