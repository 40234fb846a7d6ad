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
  CONNECTOR_PAGE_READ_REFUSAL,
  UNKNOWN_SITE_REFUSAL,
} from '../wording/agent-refusals.ts';
import type { BrowserUse } from './browser-use.ts';
import { isAbsolute, isEngineConfigPath, isSandboxInstruction, isWithinDirectory } from './chat-folders.ts';
import { type ConnectorKnowledge, connectorVerdict, NO_CONNECTORS } from './connector-verdict.ts';
import type { PermissionMode } from './permission-mode.ts';
import {
  type AgentSiteAsk,
  type ConnectorAsk,
  isConnectorCall,
  type PermissionRequest,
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

/** What is done about a request. In «Авто» the person has agreed to all that they would be asked. */
export function decidePermission(input: DecisionInput): PermissionDecision {
  const decision = decideForPerson(input);
  return input.mode === 'auto' && decision.action === 'prompt' ? ALLOW : decision;
}

type Decide = (input: DecisionInput) => PermissionDecision;

const decideRepeatedCall: Decide = ({ mode }) => unchecked(mode, REFUSAL_REASONS.repeatedCall);
const decideRequestOut: Decide = ({ request, browser }) => decideOutbound(request, browser) ?? PROMPT;

/** By permission. */
const DECISIONS: ReadonlyMap<string, PermissionDecision | Decide> = new Map<string, PermissionDecision | Decide>([
  ['bash', REJECT],
  [BLENDER_RUN_PYTHON, PROMPT],
  ['doom_loop', decideRepeatedCall],
  [BROWSER_IRREVERSIBLE, refuse(REFUSAL_REASONS.irreversible)],
  [BROWSER_SITE, decideAgentSite],
  [LIBRARY_FILE_PERMISSION, PROMPT],
  [LOCAL_FILE_UPLOAD_PERMISSION, PROMPT],
  ['webfetch', decideRequestOut],
  ['websearch', decideRequestOut],
  ...['question', 'todowrite', 'task', 'skill', 'lsp', SHOW_ARTIFACT, GATEWAY_SEARCH_TOOL].map(
    (harmless) => [harmless, ALLOW] as const,
  ),
  ['edit', decidePath],
  ['write', decidePath],
  ['patch', decidePath],
  ['external_directory', decidePath],
]);

/** The decision as if the person could be asked, whatever the mode. */
function decideForPerson(input: DecisionInput): PermissionDecision {
  const { kind } = input.request;
  const decision = isConnectorCall(input.request) ? decideConnectorCall : (DECISIONS.get(kind) ?? PROMPT);
  return typeof decision === 'function' ? decision(input) : decision;
}

/** Null when the request doesn't go out to the internet. */
export function decideOutbound(
  { kind, url }: Pick<PermissionRequest, 'kind' | 'url'>,
  { read, allowedSites }: BrowserUse,
): PermissionDecision | null {
  if (kind !== 'webfetch' && kind !== 'websearch') return null;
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
  const verdict = connectorVerdict(connectorCall.name, connectors);
  const refusal = connectorRefusal(verdict, browser);
  if (refusal !== null) return refuse(refusal);
  if (verdict.decision === 'allow') return ALLOW;
  if (mode === 'auto' && !connectors.decisions) return refuse(REFUSAL_REASONS.uncheckedConnector);
  return { action: 'prompt', connector: { ...verdict, arguments: connectorCall.arguments } };
}

/** Why nobody is even asked about a connector's tool; null where the person may be. */
export function connectorRefusal(
  { decision, group }: Pick<ConnectorAsk, 'decision' | 'group'>,
  { read }: Pick<BrowserUse, 'read'>,
): string | null {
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
  const changes = request.kind !== 'external_directory';
  if (spellings.some(isEngineConfigPath)) return refuse(REFUSAL_REASONS.engineRules);
  const isInstruction = (spelling: string) => isSandboxInstruction(sandboxDirectory ?? '', spelling);
  if (changes && spellings.some(isInstruction)) return refuse(REFUSAL_REASONS.instructions);
  if (area === null || guards === null) return unchecked(mode);
  if (changes && guards.has('engine-input')) return refuse(REFUSAL_REASONS.instructions);
  if (changes && guards.has('launch-point')) return refuse(REFUSAL_REASONS.launchPoint);
  if (area === 'app-data') return refuse(REFUSAL_REASONS.appData);
  if (area === 'unverifiable') return refuse(REFUSAL_REASONS.unverifiable);
  if (area === 'admin-share') return refuse(REFUSAL_REASONS.adminShare);
  if (area === 'engine-storage') return changes ? refuse(REFUSAL_REASONS.engineStorage) : ALLOW;
  if (guards.has('secret-store') || (area === 'network' && resolvedPath === null)) return PROMPT_OUTSIDE;
  return bases.some((base) => isWithinDirectory(base, target)) ? ALLOW : PROMPT_OUTSIDE;
}
