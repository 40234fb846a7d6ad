import { z } from 'zod';
import { asJsonObject, isJsonObject } from '../../../contract/json-object.ts';
import { CUT_OFF_ERRORS, type CutOffCause } from '../../../shared/cut-off-answer.ts';
import { abortedByEngine, type EngineEvent, turnStatusOf } from '../../../shared/engine-event.ts';
import type { EngineMessage } from '../../../shared/engine-session.ts';
import { success } from '../../../shared/result.ts';
import { KeptFile } from '../../data-folder/kept-file.ts';
import { readStoredJson } from '../../data-folder/stored-json.ts';
import type { Logger } from '../../log/logger.ts';
import type { LoadMessages } from '../engine-requests.ts';

/** By chat, and in it by the answer's last message. */
const storedSchema = z.record(z.string(), z.record(z.string(), z.enum(['signed-out', 'ended'])));

/**
 * The answers that ended with the engine because the person signed out or ended the program. The engine itself only knows
 * that they were stopped, and they would say that the person had done it.
 */
export interface CutOffAnswers {
  /** Learns which answers are being written. */
  track(event: EngineEvent): void;
  /** The engine has ended by itself, and the person has no part in what that cut off. */
  engineGone(): void;
  /** The engine is about to end, and with it all answers that are being written. */
  note(cause: CutOffCause): void;
  /** The same messages, where such answers tell their cause. */
  explained(load: LoadMessages): LoadMessages;
  forgetChat(sessionID: string): void;
}

export function createCutOffAnswers(file: string, logger: Pick<Logger, 'warn'>): CutOffAnswers {
  const stored = readStoredJson(file, storedSchema, (how) => logger.warn(`cut-off answers are ${how}; starting empty`));
  const causes = new Map(Object.entries(stored ?? {}));
  const kept = new KeptFile({
    file,
    contents: () => Object.fromEntries(causes),
    onUnwritten: (reason) => logger.warn(`cut-off answers not persisted: ${reason}`),
  });
  const save = () => {
    kept.note();
    kept.save();
  };
  /** Each chat's latest message of an answer that isn't over. */
  const written = new Map<string, string>();

  const explain = ({ info, parts }: EngineMessage, cause: CutOffCause | undefined): EngineMessage => {
    const isWhole = isJsonObject(info.error) ? !abortedByEngine(info) : asJsonObject(info.time).completed !== undefined;
    if (!cause || isWhole) return { info, parts };
    return { info: { ...info, error: { name: 'UnknownError', data: { message: CUT_OFF_ERRORS[cause] } } }, parts };
  };

  return {
    track(event) {
      const { type, sessionID, properties } = event;
      if (sessionID === null) return;
      const { role, id } = type === 'message.updated' ? asJsonObject(properties.info) : {};
      if (turnStatusOf(event) === 'idle') written.delete(sessionID);
      else if (role === 'assistant' && typeof id === 'string') written.set(sessionID, id);
    },
    engineGone: () => written.clear(),
    note(cause) {
      if (written.size === 0) return;
      for (const [sessionID, messageID] of written) {
        causes.set(sessionID, { ...causes.get(sessionID), [messageID]: cause });
      }
      written.clear();
      save();
    },
    explained: (load) => async (session) => {
      const loaded = await load(session);
      const known = causes.get(session.sessionID);
      if (!loaded.ok || !known) return loaded;
      return success(loaded.value.map((message) => explain(message, known[String(message.info.id)])));
    },
    forgetChat(sessionID) {
      if (causes.delete(sessionID)) save();
    },
  };
}
