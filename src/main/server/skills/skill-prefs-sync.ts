import { coalesced } from '../../../shared/coalesced.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../log/logger.ts';
import { type BoxSkillPrefs, SkillPrefsUnsupported } from './box-skill-prefs.ts';
import type { SkillChoices, SkillPrefsStore } from './skill-prefs-store.ts';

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
