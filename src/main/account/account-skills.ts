import { isDeepStrictEqual } from 'node:util';
import { z } from 'zod';
import { KeptFile } from '../data-folder/kept-file.ts';
import { readStoredJson } from '../data-folder/stored-json.ts';
import type { Logger } from '../log/logger.ts';
import { type BoxSkillsReader, boxSkillsReader } from '../server/skills/box-skills-reader.ts';
import { boxSkillPrefs, SkillPrefsStore, SkillPrefsSync } from '../server/skills/skill-prefs.ts';
import { SkillSettingsController } from '../server/skills/skill-settings-controller.ts';
import type { SkillSource } from '../server/skills/skill-source.ts';
import type { Clock } from '../time/clock.ts';
import type { AccountGate } from './account-gate.ts';
import { whenServerAnswers } from './when-server-answers.ts';

interface AccountSkillsDeps {
  readonly gate: AccountGate;
  /** Where the person's choices are kept. */
  readonly prefsFile: string;
  /** Where is kept which skills they meant last. */
  readonly offFile: string;
  /** Brings the engine the skills that are switched on. */
  reprovision(): Promise<void>;
  readonly clock: Clock;
  readonly logger: Logger;
}

/** What the server offers the person, and what they want of it. */
export interface AccountSkills {
  readonly reader: BoxSkillsReader;
  /** The same for the engine, which must know by then what is switched off. */
  readonly source: SkillSource;
  readonly settings: SkillSettingsController;
  /** Whether the engine is to have it. */
  isEnabled(name: string): boolean;
}

export function createAccountSkills(deps: AccountSkillsDeps): AccountSkills {
  const { gate, prefsFile, offFile, clock, logger } = deps;
  const reader = boxSkillsReader(gate, logger);
  /** By name. The choices are of records, and only the server can say which skills these are. */
  let switchedOff: readonly string[] =
    readStoredJson(offFile, z.array(z.string()), () => logger.warn('Names of switched-off skills are unreadable')) ??
    [];
  let hasServerSaid = false;
  const kept = new KeptFile({
    file: offFile,
    contents: () => switchedOff,
    onUnwritten: (reason) => logger.warn(`Names of switched-off skills not persisted: ${reason}`),
  });
  /** A choice waits for the server to answer. */
  let isLate = false;
  const applyLater = whenServerAnswers({ gate, clock, isLeft: () => isLate, act: () => reprovision() });
  /** The engine starts anew for it. Without the server it couldn't, and all chats would be out of reach. */
  const reprovision = async () => {
    const answer = await gate.request('models');
    if (answer.outcome !== 'response' || answer.status !== 200) {
      isLate = true;
      void applyLater();
      throw new Error('The server did not answer');
    }
    isLate = false;
    await deps.reprovision();
  };
  const settings = new SkillSettingsController({
    reader,
    prefs: new SkillPrefsSync(new SkillPrefsStore(prefsFile, logger), boxSkillPrefs(gate), logger),
    offline: {
      set(names) {
        hasServerSaid = true;
        if (isDeepStrictEqual(names, switchedOff)) return;
        switchedOff = names;
        kept.note();
        kept.save();
      },
    },
    reprovision,
    logger,
  });
  const source: SkillSource = {
    ...reader,
    async listOffered() {
      const [offered] = await Promise.all([reader.listOffered(), hasServerSaid || settings.list()]);
      return offered;
    },
  };
  return { reader, source, settings, isEnabled: (name) => !switchedOff.includes(name) };
}
