import { rmSync } from 'node:fs';
import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { pathSegment } from '../../../contract/box-requests.ts';
import { type EarlierVariant, type NamedVariant, variantPlaceSchema } from '../../../shared/earlier-variant.ts';
import type { EngineMessage } from '../../../shared/engine-session.ts';
import { createLanes } from '../../../shared/lanes.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { makePrivateDirectoryAsync, writeFileAtomicAsync } from '../../data-folder/private-files.ts';
import { readStoredJson } from '../../data-folder/stored-json.ts';
import type { Logger } from '../../log/logger.ts';

const recordSchema = z.record(z.string(), z.unknown());
const keptVariantSchema: z.ZodType<EarlierVariant> = variantPlaceSchema.extend({
  messages: z.array(z.object({ info: recordSchema, parts: z.array(recordSchema) })),
});

/**
 * What edits and repeated questions have replaced in the chats of this device: the engine drops it. Each chat has a folder,
 * and in it a file for each replacement, so that none costs more for those before it.
 */
export interface EarlierVariants {
  /** Fails when the disk doesn't take it. `history` is what the engine has now, these messages included. */
  keep(sessionID: string, variant: EarlierVariant, history: readonly EngineMessage[]): Promise<void>;
  /** The one that was replaced last before the named one, or last of all; null when there is none. */
  read(sessionID: string, before: string | null): Promise<NamedVariant | null>;
  /** At once: the program may end. Never fails. */
  forgetChat(sessionID: string): void;
}

/** The number tells the order, the id what the engine called the first message. */
const FILE_NAME = /^(\d+) (.+)\.json$/;

export function createEarlierVariants(root: string, logger: Pick<Logger, 'warn'>): EarlierVariants {
  const inLane = createLanes();
  const folderOf = (sessionID: string) => join(root, pathSegment(sessionID));

  /** The latest first. */
  const list = async (sessionID: string) => {
    const names = await readdir(folderOf(sessionID)).catch((error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') return [];
      throw error;
    });
    const files = names.flatMap((name) => {
      const [, number, first = ''] = FILE_NAME.exec(name) ?? [];
      return number === undefined ? [] : { name, number: Number(number), first };
    });
    return files.toSorted((one, other) => other.number - one.number);
  };

  return {
    keep: (sessionID, variant, history) =>
      inLane(sessionID, async () => {
        const folder = folderOf(sessionID);
        await makePrivateDirectoryAsync(folder);
        const files = await list(sessionID);
        const held = new Set(history.map(nameOfFirst));
        // Nothing took the place of these after all.
        for (const { name, first } of files) if (held.has(first)) await rm(join(folder, name), { force: true });
        const name = `${(files[0]?.number ?? 0) + 1} ${nameOfFirst(variant.messages[0])}.json`;
        await writeFileAtomicAsync(join(folder, name), JSON.stringify(variant));
      }),
    async read(sessionID, before) {
      const files = await list(sessionID);
      const next = before === null ? 0 : files.findIndex(({ name }) => name === before) + 1;
      if (before !== null && next === 0) return null;
      for (const { name } of files.slice(next)) {
        const variant = readStoredJson(join(folderOf(sessionID), name), keptVariantSchema, (how) => {
          logger.warn(`chat: an earlier variant is ${how}`, { sessionID, name });
        });
        if (variant) return { ...variant, name };
      }
      return null;
    },
    forgetChat(sessionID) {
      const forget = () => {
        try {
          rmSync(folderOf(sessionID), { recursive: true, force: true });
        } catch (error) {
          logger.warn('chat: earlier variants are not forgotten', { sessionID, error: messageOf(error) });
        }
      };
      forget();
      // One may just be written.
      void inLane(sessionID, async () => forget());
    },
  };
}

function nameOfFirst(message: EngineMessage | undefined): string {
  return pathSegment(String(message?.info.id));
}
