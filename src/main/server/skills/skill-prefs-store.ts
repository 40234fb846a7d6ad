import { dirname } from 'node:path';
import { z } from 'zod';
import { makePrivateDirectory, writeFileAtomic } from '../../data-folder/private-files.ts';
import { readStoredJson } from '../../data-folder/stored-json.ts';
import type { Logger } from '../../log/logger.ts';

const storedChoicesSchema = z.object({ disabled: z.array(z.unknown()), pending: z.unknown() });

/** Which skills the person has switched off. */
export interface SkillChoices {
  /** Record ids, not names: records that share a name are switched one by one. Each id once, in order. */
  readonly disabled: readonly string[];
  /** The server doesn't have the last change yet. */
  readonly pending: boolean;
}

/** Keeps the choices on this device. */
export class SkillPrefsStore {
  readonly #file: string;
  readonly #logger: Logger;

  constructor(file: string, logger: Logger) {
    this.#file = file;
    this.#logger = logger;
  }

  /** Never fails: a file that can't be understood is set aside, and nothing counts as switched off. */
  read(): SkillChoices {
    const stored = readStoredJson(this.#file, storedChoicesSchema, () => {
      this.#logger.warn('The stored choices of skills could not be understood; the file was set aside');
    });
    const disabled = stored?.disabled.filter((id) => typeof id === 'string') ?? [];
    return { disabled: inOrder(disabled), pending: stored?.pending === true };
  }

  /** Gives back the choices as they are kept now. */
  write({ disabled, pending }: SkillChoices): SkillChoices {
    const choices = { disabled: inOrder(disabled), pending };
    makePrivateDirectory(dirname(this.#file));
    writeFileAtomic(this.#file, JSON.stringify(choices, null, 2));
    return choices;
  }
}

function inOrder(ids: readonly string[]): readonly string[] {
  return [...new Set(ids)].sort();
}
