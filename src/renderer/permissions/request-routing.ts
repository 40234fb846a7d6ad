import {
  BLENDER_RUN_PYTHON,
  BROWSER_SITE,
  GATEWAY_SEARCH_TOOL,
  LIBRARY_FILE_PERMISSION,
  LOCAL_FILE_UPLOAD_PERMISSION,
} from '../../contract/tool-names.ts';
import type { PermissionReply, ToldFile } from '../../shared/permission-reply.ts';
import { REFUSAL_REASONS } from '../../shared/refusal-reasons.ts';
import { UNKNOWN_SITE_REFUSAL } from '../wording/agent-refusals.ts';
import type { Kinship } from './asked-requests.ts';
import type { BrowserUse } from './browser-use.ts';
import { type ConnectorKnowledge, connectorVerdict } from './connector-verdict.ts';
import type { AgentSiteGrants, FileGrants } from './permission-grants.ts';
import type { PermissionMode } from './permission-mode.ts';
import { connectorRefusal, decideOutbound, decidePermission, goesUnasked } from './permission-policy.ts';
import { isConnectorCall, type PermissionRequest, UNKNOWN_AGENT_SITE } from './permission-request.ts';

/** Nobody here can answer the request now. */
export const IGNORE = { action: 'ignore' } as const;

/** The person is to answer the request. */
interface Prompt {
  readonly action: 'prompt';
  readonly request: PermissionRequest;
}

interface AutomaticReply {
  readonly action: 'reply';
  readonly reply: PermissionReply;
}

export type PermissionRouting = typeof IGNORE | Prompt | AutomaticReply;

/** A chat as far as its requests go. */
export interface RoutingChat {
  readonly sessionID: string;
  /** Its own folder. */
  readonly directory: string;
  /** The real path of the folder that the person has given to it. */
  readonly workingDirectory: string | null;
  readonly mode: PermissionMode;
}

export interface RoutingKnowledge {
  readonly kinship: Kinship;
  /** Null for a chat that isn't known here. */
  chatOf(rootID: string): RoutingChat | null;
  /** Of a chat that isn't known. */
  modeOf(rootID: string): PermissionMode;
  /** Of any chat where none is named. */
  browserUse(threadID: string | null): BrowserUse;
  readonly grants: Pick<FileGrants, 'take'>;
  readonly agentSites: Pick<AgentSiteGrants, 'sitesOf'>;
  readonly connectors: ConnectorKnowledge;
}

export function routePermissionRequest(request: PermissionRequest, knowledge: RoutingKnowledge): PermissionRouting {
  const root = knowledge.kinship.rootOf(request.sessionID);
  const chat = knowledge.chatOf(root);
  return chat ? routeInChat(request, chat, knowledge) : routeWithoutChat(request, root, knowledge);
}

function routeInChat(
  request: PermissionRequest,
  chat: RoutingChat,
  { browserUse, agentSites, connectors, grants }: RoutingKnowledge,
): PermissionRouting {
  const { sessionID, directory, workingDirectory, mode } = chat;
  const decision = decidePermission({
    ...{ request, mode, workingDirectory, connectors },
    sandboxDirectory: directory,
    browser: browserUse(sessionID),
    agentSites: agentSites.sitesOf(sessionID),
  });
  if (decision.action === 'auto') return reply(request, chat, decision.response, decision.reason);
  const { outbound, agentSite, connector, outside } = decision;
  if (outbound) return prompt({ ...request, outbound });
  if (agentSite) return prompt({ ...request, agentSite });
  if (connector) return prompt({ ...request, connectorAsk: connector });
  if (grants.take(request)) return reply(request, chat, 'once');
  return prompt(outside ? { ...request, outside } : request);
}

const prompt = (request: PermissionRequest): Prompt => ({ action: 'prompt', request });

const reply = (
  request: PermissionRequest,
  chat: Pick<RoutingChat, 'directory'> | null,
  response: PermissionReply['response'],
  message?: string,
): AutomaticReply => ({ action: 'reply', reply: replyTo(request, chat, response, { message }) });

/** What goes along with an answer. */
export interface ReplyTexts {
  /** Tells the model why it was refused. */
  readonly message?: string | undefined;
  readonly approvedScript?: string | undefined;
  readonly file?: ToldFile | null;
}

export function replyTo(
  { sessionID, id, folder }: PermissionRequest,
  chat: Pick<RoutingChat, 'directory'> | null,
  response: PermissionReply['response'],
  { message, approvedScript, file }: ReplyTexts = {},
): PermissionReply {
  return {
    ...{ sessionID, permissionID: id, response, directory: folder ?? chat?.directory ?? '' },
    ...(message !== undefined && { message }),
    ...(approvedScript !== undefined && { approvedScript }),
    ...(file && { file }),
  };
}

/** As of a scheduled task, or of a chat that isn't listed yet. What needs the chat's folders to be judged waits for it. */
function routeWithoutChat(request: PermissionRequest, root: string, knowledge: RoutingKnowledge): PermissionRouting {
  const routing = askWithoutChat(request, knowledge);
  const isUnasked = request.folder !== null && goesUnasked(knowledge.modeOf(root), request.kind);
  if (routing.action !== 'prompt' || !isUnasked) return routing;
  const refusal = refusalUnasked(request, knowledge.connectors);
  return refusal === null ? reply(request, null, 'once') : reply(request, null, 'reject', refusal);
}

const ASKED_WITHOUT_CHAT: ReadonlySet<string> = new Set([
  LIBRARY_FILE_PERMISSION,
  LOCAL_FILE_UPLOAD_PERMISSION,
  BLENDER_RUN_PYTHON,
]);

function askWithoutChat(request: PermissionRequest, { browserUse, connectors }: RoutingKnowledge): PermissionRouting {
  const { kind, folder, connectorCall } = request;
  const browser = browserUse(null);
  if (kind === BROWSER_SITE) return siteWithoutOwner(request, browser);
  if (ASKED_WITHOUT_CHAT.has(kind)) return prompt(request);
  if (isConnectorCall(request)) {
    if (!connectorCall) return prompt(request);
    const { name, arguments: given } = connectorCall;
    const refusal = folder === null ? null : connectorRefusal(name, connectors, browser);
    if (refusal !== null) return reply(request, null, 'reject', refusal);
    return prompt({ ...request, connectorAsk: { ...connectorVerdict(name, connectors), arguments: given } });
  }
  if (folder === null) return IGNORE;
  if (kind === GATEWAY_SEARCH_TOOL) return reply(request, null, 'once');
  const decision = decideOutbound(request, browser);
  if (!decision) return IGNORE;
  return decision.action === 'prompt'
    ? prompt({ ...request, ...(decision.outbound && { outbound: decision.outbound }) })
    : reply(request, null, decision.response, decision.reason);
}

/** What nobody could allow by looking at it is refused where nobody looks. */
function refusalUnasked(request: PermissionRequest, { decisions }: ConnectorKnowledge): string | null {
  const { kind, agentSite, connectorCall } = request;
  if (kind === BROWSER_SITE && !agentSite?.host) return UNKNOWN_SITE_REFUSAL;
  return isConnectorCall(request) && !(connectorCall && decisions) ? REFUSAL_REASONS.uncheckedConnector : null;
}

/** The person is asked about a website even when no open chat asks. */
export function siteWithoutOwner(request: PermissionRequest, browser: { readonly read: boolean }): Prompt {
  const { agentSite = UNKNOWN_AGENT_SITE } = request;
  // Going elsewhere may carry along what the agent has read.
  const outbound = agentSite.input === true || (agentSite.navigation && browser.read);
  return prompt({ ...request, agentSite: outbound ? { ...agentSite, outbound } : agentSite });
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
