/*
 * Keeps the current answer to which applications are on, as promises that callers can await at any
 * time. Word is tracked apart from the rest, because its state can come from the start check or
 * straight from a switch, whereas Excel, PowerPoint and Blender are asked again on each recheck. A
 * program that can't be asked counts as off and leaves a warning. When document tools are forced
 * by the environment, the Office answers are fixed and no add-in is contacted.
 */
import type { OfficeAddinStatus } from '../../../shared/local-applications.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../log/logger.ts';
import type { OfficeAddins } from '../addins/office-addins.ts';
import type { BlenderApp } from '../blender/blender-app.ts';

export interface OfficeApplicationsOn {
  readonly spreadsheets: boolean;
  readonly presentations: boolean;
}

/** Which of the person's own programs the agent may work in. */
export interface ApplicationSwitches {
  /** Settle once the add-ins have been asked. */
  documentsOn(): Promise<boolean>;
  officeOn(): Promise<OfficeApplicationsOn>;
  anyApplicationOn(): Promise<boolean>;
  checkAtStart(): Promise<void>;
  /** After a switch of Excel, PowerPoint or Blender. */
  recheck(): void;
  /** After a switch of Word. */
  noteWord(status: OfficeAddinStatus): void;
}

/**
 * Also the answer when the check of Excel or PowerPoint fails.
 */
const NO_OFFICE_APPS: OfficeApplicationsOn = { spreadsheets: false, presentations: false };
const ALL_OFFICE_APPS: OfficeApplicationsOn = { spreadsheets: true, presentations: true };

export interface ApplicationSwitchesDeps {
  readonly officeAddins: OfficeAddins;
  readonly blender: Pick<BlenderApp, 'enabled'>;
  /** The agent may have come by tools, or lost some. */
  onSwitched(): void;
  readonly logger: Logger;
  readonly environment?: NodeJS.ProcessEnv;
}

export function createApplicationSwitches(deps: ApplicationSwitchesDeps): ApplicationSwitches {
  const { officeAddins, blender, onSwitched, logger, environment = process.env } = deps;
  /** Word, Excel and PowerPoint count as on, and none of them is asked: drivers connect without an add-in. */
  const documentToolsForced = environment.ORVANTA_DOCUMENT_TOOLS === '1';
  // Takes the text first and the error later, so that the result can be handed straight to catch.
  const warn = (what: string) => (error: unknown) => logger.warn(`${what}: ${messageOf(error)}`);

  // Already settled, so a question put before the start check gets an answer at once instead of
  // hanging.
  let wordAsked = Promise.resolve();
  // Null until either the check or the person's switch has spoken. False is a real answer and
  // isn't overwritten by a check.
  let wordOn: boolean | null = null;
  let office = Promise.resolve(documentToolsForced ? ALL_OFFICE_APPS : NO_OFFICE_APPS);
  let besidesWord = Promise.resolve(false);

  async function askWord(): Promise<void> {
    const on = await officeAddins.word
      .status()
      .then(({ state }) => state === 'on')
      .catch((error: unknown) => {
        warn('Word add-in check failed')(error);
        return false;
      });
    // The person may have switched it in the meantime.
    wordOn ??= on;
  }

  async function askOffice(): Promise<OfficeApplicationsOn> {
    if (documentToolsForced) return ALL_OFFICE_APPS;
    try {
      const { excel, powerpoint } = officeAddins;
      // The two stand or fall together: if Excel answers 'on' and PowerPoint rejects, both count
      // as off.
      const [spreadsheets, presentations] = await Promise.all([excel.status(), powerpoint.status()]);
      return { spreadsheets: spreadsheets.state === 'on', presentations: presentations.state === 'on' };
    } catch (error) {
      warn('Office add-in check failed')(error);
      return NO_OFFICE_APPS;
    }
  }

  // Both promises are replaced before onSwitched runs, so a listener that asks at once waits for
  // the new answers. An older check that ends later no longer matters, as nothing reads its
  // promise.
  function recheck(): void {
    office = askOffice();
    besidesWord = office.then(({ spreadsheets, presentations }) => blender.enabled() || spreadsheets || presentations);
    onSwitched();
  }

  async function refreshWord(): Promise<void> {
    await wordAsked;
    await officeAddins.word.refresh().catch(warn('Word add-in refresh failed'));
  }

  async function refreshOffice(): Promise<void> {
    // Settles only after both status calls have been dealt with, so the refresh doesn't overlap
    // the check.
    await besidesWord;
    const { excel, powerpoint } = officeAddins;
    await Promise.all([excel.refresh(), powerpoint.refresh()]).catch(warn('Office add-in refresh failed'));
  }

  async function documentsOn(): Promise<boolean> {
    await wordAsked;
    return documentToolsForced || (wordOn ?? false);
  }

  return {
    documentsOn,
    officeOn: () => office,
    // With Word on this answers without waiting for Excel and PowerPoint.
    anyApplicationOn: async () => (await documentsOn()) || besidesWord,
    async checkAtStart() {
      if (documentToolsForced) return;
      // Must come before recheck, which calls onSwitched: a listener asking about documents there
      // should already wait for Word.
      wordAsked = askWord();
      recheck();
      await Promise.all([refreshWord(), refreshOffice()]);
    },
    recheck,
    // Takes effect at once, even while the start check is still waiting for Word.
    noteWord({ state }) {
      wordOn = state === 'on';
      onSwitched();
    },
  };
}
