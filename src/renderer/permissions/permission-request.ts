import type { ConnectorToolGroup, ToolDecision } from '../../contract/connectors.ts';
import { asJsonObject, isJsonObject, type JsonObject } from '../../contract/json-object.ts';
import {
  BROWSER_SITE,
  LIBRARY_FILE_PERMISSION,
  type LibraryFileRef,
  LOCAL_FILE_UPLOAD_PERMISSION,
  readLibraryFileRef,
} from '../../contract/tool-names.ts';
import { CONNECTOR_CALL_METADATA, type ConnectorCall, engineConnectorTool } from '../../shared/connector-call.ts';
import type { RelayedEvent } from '../../shared/engine-event.ts';
import { firstText } from '../../shared/first-text.ts';
import {
  ADDRESS_REACHES,
  type AddressReach,
  FILE_DEEDS,
  type FileDeed,
  PERMISSION_AREAS,
  PERMISSION_GUARDS,
  type PermissionArea,
  type PermissionGuard,
  type RepeatedCall,
} from '../../shared/permission-labels.ts';
import { agentSiteTargetOf } from '../../shared/site-address.ts';

export interface LocalUpload {
  readonly name: string;
  readonly localPath: string;
  readonly sizeBytes: number;
}

/** The website on which the agent wants to work. */
export interface AgentSiteAsk {
  /** The origin that can be allowed for good, or null. */
  readonly site: string | null;
  /** The host under which the chat can be allowed to send something there, or null. */
  readonly outboundSite: string | null;
  /** Null when the address can't be read. */
  readonly host: string | null;
  readonly frame: boolean;
  readonly navigation: boolean;
  /** It types there. */
  readonly input?: true;
  readonly allowed: boolean;
  /** What the agent has read in this chat could leave with the step. */
  readonly outbound?: true;
}

/** What the agent engine asks before it runs a tool call. */
export interface PermissionRequest {
  readonly id: string;
  /** Of the session that asks, which may be a subtask's. */
  readonly sessionID: string;
  /** The permission, as the engine names it. */
  readonly kind: string;
  /** What it is about, for display. */
  readonly detail: string | null;
  readonly path: string | null;
  readonly folder: string | null;
  /** The real path of `path`; null where it wasn't followed. */
  readonly resolvedPath: string | null;
  readonly resolvedFolder: string | null;
  readonly area: PermissionArea | null;
  /** Null when they aren't known. */
  readonly guards: ReadonlySet<PermissionGuard> | null;
  /** What the call does with the file; null when the call couldn't be found. */
  readonly deed: FileDeed | null;
  readonly url: string | null;
  /** Where `url` leads; null when nobody has looked. */
  readonly reach: AddressReach | null;
  /** The tool call that waits. */
  readonly callID?: string;
  readonly messageID?: string;
  readonly connectorCall?: ConnectorCall;
  /** A connector's stands in `connectorCall`. */
  readonly repeatedCall?: RepeatedCall;
  readonly libraryFile?: LibraryFileRef;
  readonly localUpload?: LocalUpload;
  readonly agentSite?: AgentSiteAsk;
  /** A request to a website that the person hasn't allowed in this chat. */
  readonly outbound?: { readonly site: string | null };
  /** What is known of the connector's tool that the call runs. */
  readonly connectorAsk?: ConnectorAsk;
  /** The path lies outside every folder of the chat. */
  readonly outside?: true;
}

/** A connector's tool, and what the person has decided about it. */
export interface ConnectorVerdict {
  /** Null when the person has no such tool: nothing can be decided about it for good. */
  readonly connectorId: string | null;
  readonly connectorName: string;
  readonly tool: string;
  readonly group: ConnectorToolGroup;
  /** The administrator wants each call asked about. */
  readonly alwaysAsk: boolean;
  readonly decision: ToolDecision;
}

export interface ConnectorAsk extends ConnectorVerdict {
  readonly arguments: JsonObject;
}

export const UNKNOWN_AGENT_SITE: AgentSiteAsk = {
  site: null,
  outboundSite: null,
  host: null,
  frame: false,
  navigation: false,
  allowed: false,
};

/** The request that an engine event carries, or null. */
export function parsePermissionRequest({
  type,
  sessionID: eventSession,
  directory,
  properties,
}: RelayedEvent): PermissionRequest | null {
  const { id, permission: kind } = properties;
  const sessionID = firstText(properties.sessionID, eventSession);
  if (type !== 'permission.asked' || typeof id !== 'string' || typeof kind !== 'string' || !sessionID) return null;
  const metadata = asJsonObject(properties.metadata);
  const { command, filepath, filePath, title, url } = metadata;
  // One that stands for everything says nothing.
  const patterns = Array.isArray(properties.patterns) ? properties.patterns.filter((one) => one !== '*') : [];
  const tool = asJsonObject(properties.tool);
  const callID = firstText(tool.callID);
  const messageID = firstText(tool.messageID);
  return {
    id,
    sessionID,
    kind,
    detail: firstText(command, filepath, filePath, title, url, ...patterns),
    path: firstText(filepath, filePath),
    folder: firstText(metadata.directory, directory),
    resolvedPath: firstText(metadata.resolvedPath),
    resolvedFolder: firstText(metadata.resolvedDirectory),
    area: PERMISSION_AREAS.find((area) => area === metadata.resolvedArea) ?? null,
    guards: readGuards(metadata.resolvedGuards),
    deed: readDeed(kind, metadata.resolvedDeed),
    url: firstText(url),
    reach: ADDRESS_REACHES.find((reach) => reach === metadata.resolvedAddress) ?? null,
    ...(callID !== null && { callID }),
    ...(messageID !== null && { messageID }),
    ...subjectOf(kind, metadata),
  };
}

export const isConnectorCall = ({ kind }: Pick<PermissionRequest, 'kind'>) => engineConnectorTool(kind) !== null;

/** Asked before a call reaches a place outside the engine's folder; one that writes there asks for the file once more. */
export const OUTSIDE_PERMISSION = 'external_directory';
/** Asked when a call is made again and again. */
export const REPEATED_CALL_PERMISSION = 'doom_loop';
const FILE_CHANGES: ReadonlySet<string> = new Set(['edit', 'write', 'patch']);

export const isFileChange = ({ kind }: Pick<PermissionRequest, 'kind'>) => FILE_CHANGES.has(kind);

/** Whether it is decided by where its path leads. */
export const isAboutPath = (request: Pick<PermissionRequest, 'kind'>) =>
  request.kind === OUTSIDE_PERMISSION || isFileChange(request);

/** Of what is allowed here nothing changes. When the call couldn't be found, nobody knows. */
export const onlyLooks = ({ deed }: Pick<PermissionRequest, 'deed'>) => deed === 'read' || deed === 'search';

/** The spellings of the path that it is about. */
export function targetsOf({ path, resolvedPath }: PermissionRequest): readonly string[] {
  return [path, resolvedPath].filter((target) => target !== null);
}

/** The request that a "permission.replied" event names, or null. */
export function repliedPermissionID({ requestID, id }: JsonObject): string | null {
  return firstText(requestID ?? id);
}

/** What only requests of one kind have; a part that can't be read is missing. */
function subjectOf(kind: string, metadata: JsonObject): Partial<PermissionRequest> {
  if (isConnectorCall({ kind })) {
    const connectorCall = readConnectorCall(metadata);
    return connectorCall ? { connectorCall } : {};
  }
  if (kind === REPEATED_CALL_PERMISSION) return readRepeatedCall(metadata);
  if (kind === LIBRARY_FILE_PERMISSION) {
    const libraryFile = readLibraryFileRef(metadata);
    return libraryFile ? { libraryFile } : {};
  }
  if (kind === LOCAL_FILE_UPLOAD_PERMISSION) {
    const localUpload = readLocalFileAsk(metadata);
    return localUpload ? { localUpload } : {};
  }
  return kind === BROWSER_SITE ? { agentSite: readAgentSite(metadata) } : {};
}

/** Whoever asks to change a file does more than look at it, whatever call was found behind the question. */
function readDeed(kind: string, told: unknown): FileDeed | null {
  const deed = FILE_DEEDS.find((known) => known === told) ?? null;
  return isFileChange({ kind }) && onlyLooks({ deed }) ? null : deed;
}

/** One unknown guard makes them all unknown: the path is more than we can tell. */
function readGuards(listed: unknown): ReadonlySet<PermissionGuard> | null {
  if (!Array.isArray(listed)) return null;
  const guards = new Set(PERMISSION_GUARDS.filter((guard) => listed.includes(guard)));
  return listed.every((guard) => guards.has(guard)) ? guards : null;
}

function readConnectorCall(metadata: JsonObject): ConnectorCall | null {
  const { name, arguments: given, argumentsMissing } = asJsonObject(metadata[CONNECTOR_CALL_METADATA]);
  if (typeof name !== 'string' || !isJsonObject(given)) return null;
  return { name, arguments: given, ...(argumentsMissing === true && { argumentsMissing }) };
}

function readRepeatedCall(metadata: JsonObject): Partial<PermissionRequest> {
  const connectorCall = readConnectorCall(metadata);
  if (connectorCall) return { connectorCall };
  const { tool, input } = asJsonObject(metadata.repeatedCall);
  return typeof tool === 'string' && isJsonObject(input) ? { repeatedCall: { tool, input } } : {};
}

function readLocalFileAsk(metadata: JsonObject): LocalUpload | null {
  const name = firstText(metadata.name);
  const localPath = firstText(metadata.localPath);
  const { sizeBytes } = metadata;
  if (name === null || localPath === null || !isSize(sizeBytes)) return null;
  return { name, localPath, sizeBytes };
}

const isSize = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0;

/** The names are made anew from the address: what the request itself calls the site isn't trusted. */
function readAgentSite({ url, frame, navigation, input, allowed }: JsonObject): AgentSiteAsk {
  const target = typeof url === 'string' ? agentSiteTargetOf(url) : null;
  if (!target) return UNKNOWN_AGENT_SITE;
  const { site, outboundSite, host } = target;
  return {
    site,
    outboundSite,
    host,
    frame: frame === true,
    navigation: navigation === true,
    ...(input === true && { input }),
    allowed: site !== null && allowed === true,
  };
}
