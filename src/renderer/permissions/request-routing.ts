import { type PermissionRequest, UNKNOWN_AGENT_SITE } from './permission-request.ts';
import type { QuestionRequest } from './question-request.ts';
import { type AnsweringChat, type Kinship, visibleQuestion } from './request-queue.ts';

/** Nobody here can answer the request now. */
export const IGNORE = { action: 'ignore' } as const;

/** The person is to answer the request. */
interface Prompt<Request> {
  readonly action: 'prompt';
  readonly request: Request;
}

export function routeQuestionRequest(
  request: QuestionRequest,
  chat: AnsweringChat,
  kinship: Kinship,
): typeof IGNORE | Prompt<QuestionRequest> {
  return visibleQuestion([request], chat, kinship) ? { action: 'prompt', request } : IGNORE;
}

/** The spellings under which a path outside the chat's folders can be allowed. */
export function targetsOf({ path, resolvedPath }: PermissionRequest): readonly string[] {
  return [path, resolvedPath].filter((target) => target !== null);
}

/** The person is asked about a website even when no open chat asks. */
export function siteWithoutOwner(
  request: PermissionRequest,
  browser: { readonly read: boolean },
): Prompt<PermissionRequest> {
  const { agentSite = UNKNOWN_AGENT_SITE } = request;
  // Going elsewhere may carry along what the agent has read.
  const outbound = agentSite.input === true || (agentSite.navigation && browser.read);
  return {
    action: 'prompt',
    request: { ...request, agentSite: outbound ? { ...agentSite, outbound } : agentSite },
  };
}

/** The requests that are answered together with the one for which the person has allowed a site in a chat. */
export function coveredBySite(
  queue: readonly PermissionRequest[],
  kinship: Kinship,
  { site, sessionID }: { readonly site: string; readonly sessionID: string },
): readonly PermissionRequest[] {
  return queue.filter(
    ({ outbound, sessionID: asking }) => outbound?.site === site && kinship.rootOf(asking) === sessionID,
  );
}
