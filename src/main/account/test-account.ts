/*
 * Sets up a real account block for one signed-in person, with a test server, a test engine and a
 * clock that can be skipped, and hands the parts to the test. What the block reports goes two
 * ways: engine events are kept whole in events, while any other notice becomes a short text in
 * told. Files lie under the data folder, so passing the same folder again continues from what an
 * earlier block has left.
 */
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { asJsonObject } from '../../contract/json-object.ts';
import type { RelayedEvent } from '../../shared/engine-event.ts';
import type { AgentTabs } from '../browser/agent/agent-tabs.ts';
import { createBugReportQueue } from '../bug-reports/bug-report-queue.ts';
import { accountPaths } from '../data-folder/account-paths.ts';
import { engineEventRelay } from '../engine/events/engine-event-relay.ts';
import { appPlaces, thisPerson } from '../engine/paths/app-places.ts';
import { GrantedFolders } from '../engine/permissions/granted-folders.ts';
import { temporaryFolder, testEngineStart } from '../engine/test-engine.ts';
import { engineDirectories } from '../engine/workspace/engine-directories.ts';
import { startTestBox, type TestBox, testSession } from '../server/test-box.ts';
import { createTestLog } from '../server/test-log.ts';
import { skippableClock } from '../time/test-clock.ts';
import { createAccountBlock } from './account-block.ts';
import type { AccountNotices } from './account-notices.ts';

export type TestAccount = Awaited<ReturnType<typeof openTestAccount>>;

/**
 * Everything that runs for somebody who is signed in to the practice server, until the test is over. With the data folder
 * of an earlier one, the same person's next run of the program.
 */
export async function openTestAccount(server?: TestBox, dataFolder = temporaryFolder()) {
  const { box, accounts, signIn } = server ?? (await startTestBox());
  const { lines, logger } = createTestLog();
  const prompts = vi.fn<() => void>();
  const session = testSession(await signIn(), { logger, onLoginRequired: prompts });
  // Tests get these very arrays, which go on filling; to start afresh they set length to 0.
  const told: string[] = [];
  const events: RelayedEvent[] = [];
  const notices = new Proxy({ engineEvent: (event) => void events.push(event) } as AccountNotices, {
    // Any name but engineEvent gives a function that notes the call, so no notice has to be listed
    // here. A status, or else a kind, is added to the name: taskNotice with the status fired
    // becomes "taskNotice fired", and a notice with neither is just its name.
    get: (own, name) =>
      Reflect.get(own, name) ??
      ((value: unknown) => {
        const { status, kind } = asJsonObject(value);
        told.push([name, status ?? kind].filter(Boolean).join(' '));
      }),
  });
  const clock = skippableClock();
  // The user id is fixed, so the same data folder leads to the same account's files.
  const paths = accountPaths(dataFolder, 'anna', null);
  const places = appPlaces(dataFolder, thisPerson(), engineDirectories(paths.engine));
  const block = createAccountBlock({
    userId: 'anna',
    clientVersion: '1.0.0',
    paths,
    session,
    device: { id: 'device', platform: 'linux' },
    bugReports: createBugReportQueue(paths.bugReports),
    engine: { ...(await testEngineStart()), hubEnabled: () => false, engineOutput: logger },
    relay: engineEventRelay({
      places,
      platform: process.platform,
      hostNames: () => [],
    }),
    grantedFolders: new GrantedFolders(),
    places,
    agentTabs: { list: async () => [] } as Partial<AgentTabs> as AgentTabs,
    notices,
    clock,
    logger,
    endpointLogger: logger,
  });
  // A test may have disposed of the block itself, as the one about the next run does, so dispose
  // has to bear being called twice.
  onTestFinished(() => block.dispose());
  /** Signs the same person in anew: from now on another token counts. */
  const signInAgain = () => session.login(accounts.find(({ role }) => role === 'member')!);
  return {
    block,
    box,
    session,
    signInAgain,
    lines,
    told,
    events,
    prompts,
    clock,
    paths,
    dataFolder,
    lockFile: join(paths.engine, 'instance.lock'),
  };
}
