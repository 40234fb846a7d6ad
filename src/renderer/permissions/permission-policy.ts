import {
  BLENDER_RUN_PYTHON,
  BROWSER_IRREVERSIBLE,
  BROWSER_SITE,
  GATEWAY_SEARCH_TOOL,
  LIBRARY_FILE_PERMISSION,
  LOCAL_FILE_UPLOAD_PERMISSION,
  SHOW_ARTIFACT,
} from '../../contract/tool-names.ts';
import { REFUSAL_REASONS } from '../../shared/refusal-reasons.ts';
import { siteOfAddress } from '../../shared/site-address.ts';
import {
  CONNECTOR_BLOCKED_REFUSAL,
  CONNECTOR_MISSING_REFUSAL,
  CONNECTOR_PAGE_READ_REFUSAL,
  UNKNOWN_SITE_REFUSAL,
} from '../wording/agent-refusals.ts';
import type { BrowserUse } from './browser-use.ts';
import { isAbsolute, isEngineConfigPath, isSandboxInstruction, isWithinDirectory } from './chat-folders.ts';
import { type ConnectorKnowledge, connectorVerdict, isMissingTool, NO_CONNECTORS } from './connector-verdict.ts';
import type { PermissionMode } from './permission-mode.ts';
import {
  type AgentSiteAsk,
  type ConnectorAsk,
  isAboutPath,
  isConnectorCall,
  isFileChange,
  onlyLooks,
  type PermissionRequest,
  REPEATED_CALL_PERMISSION,
  targetsOf,
  UNKNOWN_AGENT_SITE,
} from './permission-request.ts';

export interface DecisionInput {
  readonly request: PermissionRequest;
  readonly mode: PermissionMode;
  /** The chat's own folder. */
  readonly sandboxDirectory: string | null;
  /** The real path of the folder that the person has given to the chat. */
  readonly workingDirectory: string | null;
  readonly browser: BrowserUse;
  /** Where the person lets the agent act during this turn. */
  readonly agentSites?: ReadonlySet<string>;
  readonly connectors?: ConnectorKnowledge;
}

/** The request is answered at once. */
interface Automatic {
  readonly action: 'auto';
  readonly response: 'once' | 'reject';
  /** Tells the model why it was refused. */
  readonly reason?: string;
}

/** The person is asked; at most one of these says what about. */
interface Prompt {
  readonly action: 'prompt';
  /** A path outside every folder of the chat. */
  readonly outside?: true;
  readonly outbound?: { readonly site: string | null };
  readonly agentSite?: AgentSiteAsk;
  readonly connector?: ConnectorAsk;
}

export type PermissionDecision = Automatic | Prompt;

const ALLOW: Automatic = { action: 'auto', response: 'once' };
const REJECT: Automatic = { action: 'auto', response: 'reject' };
const PROMPT: Prompt = { action: 'prompt' };
const PROMPT_OUTSIDE: Prompt = { action: 'prompt', outside: true };
const refuse = (reason: string): Automatic => ({ ...REJECT, reason });

/** What can't be checked is the person's to judge, and refused where nobody is asked. */
const unchecked = (mode: PermissionMode, reason = REFUSAL_REASONS.unchecked) =>
  mode === 'auto' ? refuse(reason) : PROMPT;

/**
 * Whether the person has agreed to what they would be asked. A script in Blender can do all that they can themselves:
 * whoever connects it is promised to see each one, whatever the mode.
 */
export const goesUnasked = (mode: PermissionMode, kind: string) => mode === 'auto' && kind !== BLENDER_RUN_PYTHON;

/** What is done about a request. */
export function decidePermission(input: DecisionInput): PermissionDecision {
  const decision = decideForPerson(input);
  return decision.action === 'prompt' && goesUnasked(input.mode, input.request.kind) ? ALLOW : decision;
}

type Decide = (input: DecisionInput) => PermissionDecision;

const decideRepeatedCall: Decide = (input) => {
  const { mode, request, browser, connectors = NO_CONNECTORS } = input;
  if (mode === 'auto' || !request.connectorCall) return unchecked(mode, REFUSAL_REASONS.repeatedCall);
  const { name, arguments: given } = request.connectorCall;
  const refusal = connectorRefusal(name, connectors, browser);
  if (refusal !== null) return refuse(refusal);
  return { action: 'prompt', connector: { ...connectorVerdict(name, connectors), arguments: given } };
};
const decideRequestOut: Decide = ({ request, browser }) => decideOutbound(request, browser) ?? PROMPT;

/** By permission. */
const DECISIONS: ReadonlyMap<string, PermissionDecision | Decide> = new Map<string, PermissionDecision | Decide>([
  ['bash', REJECT],
  [BLENDER_RUN_PYTHON, PROMPT],
  [REPEATED_CALL_PERMISSION, decideRepeatedCall],
  [BROWSER_IRREVERSIBLE, refuse(REFUSAL_REASONS.irreversible)],
  [BROWSER_SITE, decideAgentSite],
  [LIBRARY_FILE_PERMISSION, PROMPT],
  [LOCAL_FILE_UPLOAD_PERMISSION, PROMPT],
  ['webfetch', decideRequestOut],
  ['websearch', decideRequestOut],
  ...['question', 'todowrite', 'task', 'skill', 'lsp', SHOW_ARTIFACT, GATEWAY_SEARCH_TOOL].map(
    (harmless) => [harmless, ALLOW] as const,
  ),
]);

/** The decision as if the person could be asked, whatever the mode. */
function decideForPerson(input: DecisionInput): PermissionDecision {
  const { kind } = input.request;
  if (isAboutPath(input.request)) return decidePath(input);
  const decision = isConnectorCall(input.request) ? decideConnectorCall : (DECISIONS.get(kind) ?? PROMPT);
  return typeof decision === 'function' ? decision(input) : decision;
}

/** Null when the request doesn't go out to the internet. */
export function decideOutbound(
  { kind, url, reach }: Pick<PermissionRequest, 'kind' | 'url' | 'reach'>,
  { read, allowedSites }: BrowserUse,
): PermissionDecision | null {
  if (kind !== 'webfetch' && kind !== 'websearch') return null;
  if (kind === 'webfetch' && reach !== 'open') {
    return refuse(reach === 'closed' ? REFUSAL_REASONS.closedAddress : REFUSAL_REASONS.unknownAddress);
  }
  const site = kind === 'webfetch' && url !== null ? siteOfAddress(url) : null;
  return !read || (site !== null && allowedSites.has(site)) ? ALLOW : { action: 'prompt', outbound: { site } };
}

function decideConnectorCall({
  request: { connectorCall },
  mode,
  browser,
  connectors = NO_CONNECTORS,
}: DecisionInput): PermissionDecision {
  if (!connectorCall) return unchecked(mode, REFUSAL_REASONS.uncheckedConnector);
  const refusal = connectorRefusal(connectorCall.name, connectors, browser);
  if (refusal !== null) return refuse(refusal);
  const verdict = connectorVerdict(connectorCall.name, connectors);
  if (verdict.decision === 'allow') return ALLOW;
  if (mode === 'auto' && !connectors.decisions) return refuse(REFUSAL_REASONS.uncheckedConnector);
  return { action: 'prompt', connector: { ...verdict, arguments: connectorCall.arguments } };
}

/** Why nobody is even asked about a connector's tool; null where the person may be. */
export function connectorRefusal(
  name: string,
  connectors: ConnectorKnowledge,
  { read }: Pick<BrowserUse, 'read'>,
): string | null {
  if (connectors.isCurrent && isMissingTool(name, connectors)) return CONNECTOR_MISSING_REFUSAL;
  const { decision, group } = connectorVerdict(name, connectors);
  if (decision === 'block') return CONNECTOR_BLOCKED_REFUSAL;
  return read && group !== 'read' ? CONNECTOR_PAGE_READ_REFUSAL : null;
}

function decideAgentSite({ request, mode, browser, agentSites }: DecisionInput): PermissionDecision {
  const { agentSite = UNKNOWN_AGENT_SITE } = request;
  const { host, site, outboundSite, input, navigation, allowed } = agentSite;
  const leaves = input === true || (browser.read && (navigation || site === null));
  const isOutbound = leaves && (outboundSite === null || !browser.allowedSites.has(outboundSite));
  const isGranted = host !== null && (allowed || (site !== null && agentSites?.has(site)));
  if (mode !== 'auto' && !isGranted) {
    return { action: 'prompt', agentSite: isOutbound ? { ...agentSite, outbound: true } : agentSite };
  }
  if (host === null) return refuse(UNKNOWN_SITE_REFUSAL);
  return isOutbound ? { action: 'prompt', outbound: { site: outboundSite } } : ALLOW;
}

function decidePath({ request, mode, sandboxDirectory, workingDirectory }: DecisionInput): PermissionDecision {
  const { path, resolvedPath, resolvedFolder, area, guards } = request;
  const target = resolvedPath ?? path;
  const bases = [sandboxDirectory, resolvedFolder, workingDirectory].filter((base) => base !== null).filter(isAbsolute);
  if (!target || bases.length === 0) return unchecked(mode);
  const spellings = targetsOf(request);
  // The place is asked about before the file: it is decided by what the call is going to do there.
  const changes = isFileChange(request) || (request.deed !== null && !onlyLooks(request));
  if (spellings.some(isEngineConfigPath)) return refuse(REFUSAL_REASONS.engineRules);
  const isInstruction = (spelling: string) => isSandboxInstruction(sandboxDirectory ?? '', spelling);
  if (changes && spellings.some(isInstruction)) return refuse(REFUSAL_REASONS.instructions);
  if (area === null || guards === null) return unchecked(mode);
  if (changes && guards.has('launch-point')) return refuse(REFUSAL_REASONS.launchPoint);
  if (changes && guards.has('engine-input')) return refuse(REFUSAL_REASONS.instructions);
  if (area === 'app-data') return refuse(REFUSAL_REASONS.appData);
  if (area === 'unverifiable') return refuse(REFUSAL_REASONS.unverifiable);
  if (area === 'admin-share') return refuse(REFUSAL_REASONS.adminShare);
  if (area === 'engine-storage' || area === 'engine-reading') {
    if (changes) return refuse(REFUSAL_REASONS.engineStorage);
    return area === 'engine-reading' ? ALLOW : PROMPT_OUTSIDE;
  }
  if (guards.has('secret-store') || (area === 'network' && resolvedPath === null)) return PROMPT_OUTSIDE;
  if (!bases.some((base) => isWithinDirectory(base, target))) return PROMPT_OUTSIDE;
  // No program of the person's looks for such files in a chat's own folder.
  return changes && guards.has('started-later') && area !== 'sandboxes' ? PROMPT : ALLOW;
}
