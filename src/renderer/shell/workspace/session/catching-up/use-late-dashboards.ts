import { useEffect } from 'react';
import type { ArtifactSummary } from '../../../../../contract/artifacts.ts';
import { SHOW_ARTIFACT } from '../../../../../contract/tool-names.ts';
import { ARTIFACT_METADATA, type ArtifactReceipt } from '../../../../../dashboard-spec/artifact-receipt.ts';
import { dashboardOfCall } from '../../../../../dashboard-spec/input/read-spec-input.ts';
import { shownVersion } from '../../../../dashboards/dashboard-outcome.ts';
import { useMyPictures } from '../../../../dashboards/screen/dashboard-list.ts';
import { bridge } from '../../../../page-bridge.ts';
import { useSelected } from '../../../../state/observable.ts';
import { readOnce } from '../../../../state/unchanged.ts';
import type { ThreadMessage, ToolCallPart } from '../../../../thread-runtime/thread-message.ts';
import type { ThreadRuntime } from '../../../../thread-runtime/thread-runtime.ts';
import { messageSentAt } from '../../../../turn/messages/message-stamps.ts';

/** A call to show a dashboard whose turn was stopped, or whose program has ended, before it had an outcome. */
interface StoppedCall {
  readonly messageId: string;
  readonly part: ToolCallPart;
  /** Which dashboard it is about. */
  readonly about: string;
  readonly askedAt: number;
}

const stoppedIn = readOnce(({ id, content, status, metadata, createdAt }: ThreadMessage): readonly StoppedCall[] => {
  if (status?.type === 'running') return [];
  const askedAt = messageSentAt(metadata?.custom, createdAt);
  return content.flatMap((part) =>
    part.type === 'tool-call' && part.toolName === SHOW_ARTIFACT && part.result === undefined && !part.isError
      ? [{ messageId: id, part, about: dashboardOfCall(part.args), askedAt }]
      : [],
  );
});

/**
 * The server goes on with a dashboard whose turn was stopped. What it has saved then stands in the chat as after any
 * call: its list of dashboards names the chat.
 */
export function useLateDashboards({ thread }: ThreadRuntime, sessionID: string | null): void {
  const stopped = useSelected(thread, ({ messages }) =>
    messages.flatMap((message) => stoppedIn(message).map(({ part }) => part.toolCallId)).join(),
  );
  const { data } = useMyPictures(sessionID !== null && stopped !== '');
  const listed = data?.items;
  useEffect(() => {
    if (sessionID === null || stopped === '' || !listed) return;
    let left = false;
    const take = async () => {
      for (const { messageId, part, about, askedAt } of lastOfEach(thread.state.messages.flatMap(stoppedIn))) {
        const own = { sessionID, about, askedAt, shown: shownVersions(thread.state.messages) };
        const known = listed.find(({ id }) => about === dashboardOfCall({ artifactId: id }));
        const receipt = known ? await lateVersion(own, known) : lateDashboard(own, listed);
        if (left) return;
        if (receipt) thread.settleCall(messageId, withReceipt(part, receipt));
      }
    };
    take().catch((error: unknown) => console.warn('Dashboards of stopped turns were not looked up', error));
    return () => {
      left = true;
    };
  }, [thread, sessionID, stopped, listed]);
}

/** Asked for again, a dashboard gets its next version in place of a copy. */
const lastOfEach = (calls: readonly StoppedCall[]) => [...new Map(calls.map((call) => [call.about, call])).values()];

const shownVersions = (messages: readonly ThreadMessage[]) =>
  messages.flatMap(({ content }) => content.flatMap((part) => shownVersion(part) ?? []));

interface Sought extends Pick<StoppedCall, 'about' | 'askedAt'> {
  readonly sessionID: string;
  /** What the chat has to show already. */
  readonly shown: readonly ArtifactReceipt[];
}

function lateDashboard(
  { sessionID, about, askedAt, shown }: Sought,
  listed: readonly ArtifactSummary[],
): ArtifactReceipt | null {
  const found = listed.find(
    ({ id, title, sourceThreadId, createdAtMs }) =>
      sourceThreadId === sessionID &&
      about === dashboardOfCall({ spec: { title } }) &&
      // One of an answer that was asked anew may have the same title.
      createdAtMs >= askedAt &&
      !shown.some(({ artifactId }) => artifactId === id),
  );
  return found ? receiptOf(found, found.headVersion) : null;
}

async function lateVersion(
  { sessionID, askedAt, shown }: Sought,
  dashboard: ArtifactSummary,
): Promise<ArtifactReceipt | null> {
  const known = Math.max(
    0,
    ...shown.flatMap(({ artifactId, version }) => (artifactId === dashboard.id ? version : [])),
  );
  if (dashboard.headVersion <= known) return null;
  const versions = await bridge().chat.artifactVersions(dashboard.id);
  // The server makes versions of its own when a file is replaced.
  const found =
    versions.ok &&
    versions.value.findLast(
      ({ n, threadId, createdAtMs }) => n > known && threadId === sessionID && createdAtMs >= askedAt,
    );
  return found ? receiptOf(dashboard, found.n) : null;
}

const receiptOf = ({ id, title }: ArtifactSummary, version: number): ArtifactReceipt => ({
  artifactId: id,
  version,
  title,
  saved: true,
});

function withReceipt(part: ToolCallPart, receipt: ArtifactReceipt): ToolCallPart {
  const { interrupted: _, ...artifact } = part.artifact ?? {};
  return {
    ...part,
    result: '',
    artifact: { ...artifact, metadata: { ...artifact.metadata, [ARTIFACT_METADATA]: receipt } },
  };
}
