/*
 * Describes the channels for the program itself: version facts, release history, theme, updates
 * and bug reports, plus the messages that the page sends without waiting. A request row has either
 * `answer`, which needs no account, or `run`, which gets the signed-in account; `registerChannels`
 * puts them to work. The rows take what they need from the app or the account at each call.
 */
import { join } from 'node:path';
import type { SendKey } from '../../bridge/channels.ts';
import { asJsonObject } from '../../contract/json-object.ts';
import { messageOf } from '../../shared/message-of.ts';
import { success } from '../../shared/result.ts';
import { THEME_CHOICES } from '../../shared/theme.ts';
import type { App } from '../app.ts';
import { PINNED_OPENCODE_VERSION } from '../engine/engine-version.ts';
import { createLogger } from '../log/create-logger.ts';
import { recordFromRenderer } from '../log/renderer-record.ts';
import { RELEASE_NOTES_FOLDER, readReleaseHistory } from '../updates/read-release-history.ts';
import { createReleaseSeenStore } from '../updates/release-seen-store.ts';
import type { GroupRows } from './request-row.ts';

/** What the page asks of the program itself. */
export const programRows: GroupRows<'app' | 'update' | 'bugReport'> = {
  appInfo: {
    async answer({ desktop, serverLink }) {
      const handshake = serverLink.handshake();
      // Awaited before `current()` is asked for the verdict below, so the verdict is not taken
      // while this read is still under way.
      const contractNotice = (await handshake.read())?.message ?? null;
      return {
        appVersion: desktop.application.version,
        engineVersion: PINNED_OPENCODE_VERSION,
        contractNotice,
        contractVerdict: handshake.current()?.verdict ?? null,
      };
    },
  },
  appReleaseHistory: { answer: releaseHistory },
  appLastSeenRelease: {
    // The path comes from the account block, so with nobody signed in there is nothing to read,
    // and the page gets a refusal.
    run: ({ paths }, _, { logger }) => success(createReleaseSeenStore(paths.releaseSeen, logger).read()),
  },
  appMarkReleasesSeen: {
    withoutAccount: undefined,
    // With nobody signed in this is not run, and the page gets undefined, just as it does after a
    // successful run.
    async run({ paths }, _, app) {
      // The history is read first; if that rejects, the mark stays where it was.
      createReleaseSeenStore(paths.releaseSeen, app.logger).markNewest(await releaseHistory(app));
    },
  },
  appTheme: { answer: ({ theme }) => theme.current() },
  appSetTheme: {
    answer({ theme }, wanted: unknown) {
      // Matched exactly, case included: 'dark' is a choice, 'Dark' is refused.
      const choice = THEME_CHOICES.find((known) => known === wanted);
      if (!choice) throw new Error('Rejected theme payload');
      return theme.set(choice);
    },
  },

  updateState: { answer: ({ updates }) => updates.state() },
  updateApply: { answer: ({ updates }) => updates.apply() },
  updateApplyWhenIdle: { answer: ({ updates }) => updates.applyWhenIdle() },

  bugReportSubmit: { answer: ({ reporting }, submission) => reporting.bugReports.submit(submission) },
  bugReportSave: { answer: ({ reporting }) => reporting.bugReports.saveToFile() },
};

/** What the page tells without waiting for an answer. */
export const sendRows: { readonly [Key in SendKey]: (app: App, payload: unknown) => void } = {
  updateTurns({ updates }, count) {
    // NaN, the infinities and numbers sent as text are dropped; zero passes.
    if (typeof count === 'number' && Number.isFinite(count)) updates.setTurns(count);
  },
  authNoteEmail({ settings, logger }, email) {
    try {
      // An empty text and anything that is no text are both noted as undefined, which
      // `authNotedEmail` reads back as the empty text.
      settings.update({ signInEmail: typeof email === 'string' && email !== '' ? email : undefined });
    } catch (error) {
      // Nobody waits for an answer here, so the log is the only place where the failure can be
      // told.
      logger.warn(`What is typed at the sign-in could not be kept: ${messageOf(error)}`);
    }
  },
  logRecord({ reporting }, payload) {
    const written = recordFromRenderer(payload, createLogger('renderer'));
    // The page's error boundary: the interface was lost, whatever the page shows now.
    if (written && asJsonObject(asJsonObject(payload).fields).source === 'react') {
      reporting.reportFatal('react', new Error(written.message));
    }
  },
  menuPopup: ({ menu }, anchor) => menu.popUp(anchor),
};

/**
 * Both release rows read through here, so what is marked as seen comes from the same folder as the
 * list that the page gets.
 */
function releaseHistory({ desktop, logger }: App) {
  const { paths, packaged } = desktop.application;
  return readReleaseHistory(join(paths.resources, RELEASE_NOTES_FOLDER), logger, packaged);
}
