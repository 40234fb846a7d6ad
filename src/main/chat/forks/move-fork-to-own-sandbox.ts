/*
 * Moves a freshly forked session out of the folder where the engine put it into a new sandbox
 * filled from the source chat's. The files are copied first, then the session is moved, then its
 * metadata is written with the working folder. A failure at any of these steps leads to one
 * cleanup, which deletes the session and the sandbox, and the caller gets the first failure, not
 * one from the cleanup.
 */
import { orvantaMetadata } from '../../../contract/chat-metadata.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { success } from '../../../shared/result.ts';
import type { Logger } from '../../log/logger.ts';
import type { ChatState } from '../chat-state.ts';
import { type EngineRequests, refusalOf, sessionPath } from '../engine-requests.ts';
import { copySandbox, newSandbox, removeSandbox } from '../sandbox.ts';

export interface ForkMoveDeps {
  readonly requests: EngineRequests;
  readonly state: Pick<ChatState, 'unclaimed'>;
  readonly chatsRoot: string;
  readonly logger: Logger;
}

interface LandedFork {
  readonly sessionID: string;
  /** Where the engine has put it. */
  readonly landed: string;
  /** The folder of the chat that it was copied from. */
  readonly source: string;
  readonly workingDirectory: string | null;
}

/** Gives a copied chat a folder that begins as its source's does, or leaves nothing of the copy. */
export async function moveForkToOwnSandbox(deps: ForkMoveDeps, fork: LandedFork): Promise<ChatResult<string>> {
  const { requests, state, chatsRoot } = deps;
  const { sessionID, landed, source, workingDirectory } = fork;
  // Follows the session: the cleanup has to ask in the folder where the session lies at that
  // moment.
  let directory = landed;

  const moveTo = async (sandbox: string): Promise<ChatResult<string>> => {
    // Filled before the session arrives, so the fork never works in a half-copied folder.
    await copySandbox(chatsRoot, source, sandbox);
    const moved = await requests.ask('to move the fork into its own folder', {
      method: 'POST',
      path: '/experimental/control-plane/move-session',
      query: { directory: landed },
      body: { sessionID, destination: { directory: sandbox } },
    });
    if (!moved.ok) return moved;
    // Set before the next request, because if that one fails the session must be deleted from the
    // sandbox and no longer from where it landed.
    directory = sandbox;
    const handedOver = await requests.ask('to hand the fork its working folder', {
      method: 'PATCH',
      path: sessionPath(sessionID),
      query: { directory },
      body: { metadata: orvantaMetadata(workingDirectory) },
    });
    return handedOver.ok ? success(sandbox) : handedOver;
  };

  let sandbox: string;
  try {
    sandbox = newSandbox(chatsRoot);
  } catch (error) {
    // No folder was made, so only the session has to go.
    await discardStrandedFork(deps, sessionID, directory, null);
    return refusalOf(error);
  }
  // Before it is filled: that may take a while, and what no chat claims is cleared away.
  state.unclaimed.add(sandbox);
  try {
    // A thrown error, such as a failed copy, becomes a refusal here and so reaches the same
    // cleanup as a refused request.
    const moved = await moveTo(sandbox).catch(refusalOf);
    if (!moved.ok) await discardStrandedFork(deps, sessionID, directory, sandbox);
    return moved;
  } finally {
    // Given up only after the move or the cleanup has ended, whichever way it went.
    state.unclaimed.delete(sandbox);
  }
}

async function discardStrandedFork(
  { requests, chatsRoot, logger }: ForkMoveDeps,
  sessionID: string,
  directory: string,
  sandbox: string | null,
): Promise<void> {
  const deleted = await requests.ask('to delete the stranded fork', {
    method: 'DELETE',
    path: sessionPath(sessionID),
    query: { directory },
  });
  // Only logged, so that the folder is still removed when the session can't be deleted.
  if (!deleted.ok) {
    logger.warn('chat: the stranded fork session could not be deleted', { sessionID, error: deleted.reason });
  }
  if (sandbox === null) return;
  await removeSandbox(chatsRoot, sandbox).catch((error: unknown) => {
    logger.warn('chat: the folder made for the fork could not be removed', { sandbox, error: messageOf(error) });
  });
}
