import { dirname } from 'node:path';
import { z } from 'zod';
import { isJsonObject } from '../../../contract/json-object.ts';
import { coalesced } from '../../../shared/coalesced.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { makePrivateDirectory, writeFileAtomic } from '../../data-folder/private-files.ts';
import { readStoredJson } from '../../data-folder/stored-json.ts';
import type { Logger } from '../../log/logger.ts';
import { askBox, type BoxAccess, type BoxRequest, isPassingRefusal } from '../box-fetch.ts';

/** Which skills the person has switched off. */
interface SkillChoices {
  /** Record ids, not names: records that share a name are switched one by one. Each id once, in order. */
  readonly disabled: readonly string[];
  /** The server doesn't have the last change yet. */
  readonly pending: boolean;
}

/**
 * Which skills the person has switched off, here and at the server. A change counts here at once and goes to the server
 * as soon as it takes it; without one, what the server keeps counts.
 */
export class SkillPrefsSync {
  /** Agrees with the server, after every exchange begun earlier. Never fails. */
  readonly refresh = coalesced(() => this.#exchange());
  readonly #local: SkillPrefsStore;
  readonly #remote: BoxSkillPrefs;
  readonly #logger: Logger;
  #choices: SkillChoices;
  #unsupported = false;

  constructor(local: SkillPrefsStore, remote: BoxSkillPrefs, logger: Logger) {
    this.#local = local;
    this.#remote = remote;
    this.#logger = logger;
    this.#choices = local.read();
  }

  /** Record ids. */
  disabled(): readonly string[] {
    return this.#choices.disabled;
  }

  /** Fails when the change can't be stored here; it then counts as not made. */
  async setDisabled(ids: readonly string[]): Promise<void> {
    this.#choices = this.#local.write({ disabled: ids, pending: true });
    await this.refresh();
  }

  async #exchange(): Promise<void> {
    if (this.#unsupported) return;
    const known = this.#choices;
    try {
      const answered = await (known.pending ? this.#remote.write(known.disabled) : this.#remote.read());
      // What the person has changed meanwhile stands, and has an exchange of its own.
      if (this.#choices === known) this.#choices = this.#local.write({ disabled: answered, pending: false });
    } catch (error) {
      this.#unsupported = error instanceof SkillPrefsUnsupported;
      this.#logger.warn(`Choices of skills were not exchanged with the server: ${messageOf(error)}`);
    }
  }
}

const storedChoicesSchema = z.object({ disabled: z.array(z.unknown()), pending: z.unknown() });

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

const SKILL_PREFS_PATH = '/v1/me/skill-prefs';

/** The server keeps no choices of skills. */
class SkillPrefsUnsupported extends Error {
  override readonly name = 'SkillPrefsUnsupported';
}

/** The ids of the skills that the person has switched off, as the server keeps them for all of their devices. */
export interface BoxSkillPrefs {
  read(): Promise<readonly string[]>;
  /** Gives back what the server keeps now. */
  write(disabled: readonly string[]): Promise<readonly string[]>;
}

export function boxSkillPrefs(access: BoxAccess): BoxSkillPrefs {
  const ask = async (question: Omit<BoxRequest, 'path'>) => {
    const answer = await askBox(access, { ...question, path: SKILL_PREFS_PATH });
    if (answer.outcome === 'no_session') throw new Error('Skill preferences need a session');
    if (answer.outcome === 'unreachable') throw new Error(answer.reason);
    const { status, body } = answer;
    if (status !== 200) {
      const Failure = isPassingRefusal(status) ? Error : SkillPrefsUnsupported;
      throw new Failure(`Skill preferences answered with status ${status}`);
    }
    // Read as "nothing is switched off", an empty or foreign page would undo the person's choices.
    if (!isJsonObject(body)) throw new Error('Skill preferences answered with an unexpected shape');
    return Array.isArray(body.disabled) ? body.disabled.filter((id) => typeof id === 'string') : [];
  };
  return {
    read: () => ask({}),
    write: (disabled) => ask({ method: 'PUT', json: { disabled } }),
  };
}
