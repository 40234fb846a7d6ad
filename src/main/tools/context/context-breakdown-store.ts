import { isJsonObject } from '../../../contract/json-object.ts';
import { CALL_TOOL_NAME, SEARCH_TOOLS_NAME } from '../../../contract/tool-names.ts';
import { contextTokens } from '../../../engine-plugin/context/context-tokens.ts';
import type { ContextBreakdown, NamedTokens } from '../../../shared/context-breakdown.ts';
import { writeFileAtomicAsync } from '../../data-folder/private-files.ts';
import type { Logger } from '../../log/logger.ts';
import {
  type ContextBreakdownEntry,
  type ContextSnapshot,
  encodeFile,
  encodePair,
  readContextBreakdowns,
} from './context-breakdown-file.ts';

const MAX_SESSIONS = 256;
const MAX_STORED_BYTES = 1_048_576;
const MAX_DISCARDED_SESSIONS = 128;

/** The gateway's own tools, which belong to no connector. */
const GATEWAY_SERVICE_TOOLS: ReadonlySet<string> = new Set([SEARCH_TOOLS_NAME, CALL_TOOL_NAME]);
const SEARCH_TOOLS_PART = 'orvanta:search';
/** Ends the connector's part of a tool's name. */
const SLUG_END = '-';

const EMPTY_ENTRY: ContextBreakdownEntry = {
  snapshot: null,
  afterCompaction: null,
  answerTokens: 0,
  summaryTokens: null,
};

export interface ContextBreakdownStoreOptions {
  /** Without it, everything is forgotten with the store. */
  readonly filePath?: string;
  /** A temporary chat never reaches the disk. */
  isTemporary?(sessionID: string): boolean;
  onChanged?(sessionID: string): void;
  /** The tools that the document hub offers now. */
  hubTools?(): readonly unknown[];
  /** Told of every answer, also in chats that the store knows nothing of. */
  onAnswer?(sessionID: string): void;
  readonly logger?: Logger;
}

export interface ContextBreakdownStore {
  read(sessionID: string): ContextBreakdown | null;
  recordSnapshot(sessionID: string, snapshot: ContextSnapshot): void;
  recordAnswer(sessionID: string, tokens: number): void;
  recordSummary(sessionID: string, tokens: number): void;
  forget(sessionID: string): void;
  /** Forgets a chat that is deleted, and takes no late report about it. */
  discard(sessionID: string): void;
  /** The tools of the connectors, which are the same for every chat. */
  setConnectorTools(tools: readonly unknown[]): void;
  /** Settles once everything is on the disk, or has failed to get there. */
  flush(): Promise<void>;
}

/** Keeps what fills the model's context in each chat, from what the engine's plugin measures. */
export function createContextBreakdownStore(options: ContextBreakdownStoreOptions): ContextBreakdownStore {
  const { filePath, isTemporary = () => false, onChanged, hubTools = () => [], onAnswer, logger } = options;
  /** The chat written longest ago stands first. */
  const entries = new Map(filePath ? readContextBreakdowns(filePath, logger) : []);
  const discarded = new Set<string>();
  let connectorTools: readonly NamedTokens[] = [];
  let unsaved = false;
  let saving: Promise<void> | null = null;

  const encode = () =>
    encodeFile(Array.from(entries).flatMap(([id, entry]) => (isTemporary(id) ? [] : encodePair(id, entry))));

  const encodeWithinLimit = () => {
    const text = encode();
    let excess = Buffer.byteLength(text) - MAX_STORED_BYTES;
    if (excess <= 0) return text;
    for (const [id, entry] of entries) {
      if (excess <= 0) break;
      entries.delete(id);
      if (!isTemporary(id)) excess -= Buffer.byteLength(encodePair(id, entry)) + 1;
    }
    return encode();
  };

  const saveAll = async (file: string) => {
    while (unsaved) {
      unsaved = false;
      await writeFileAtomicAsync(file, encodeWithinLimit()).catch(() => {
        logger?.warn('Context breakdowns file was not saved');
      });
    }
    saving = null;
  };

  const save = () => {
    if (!filePath) return;
    unsaved = true;
    saving ??= saveAll(filePath);
  };

  const write = (sessionID: string, entry: ContextBreakdownEntry) => {
    if (discarded.has(sessionID)) return;
    entries.delete(sessionID);
    entries.set(sessionID, entry);
    if (entries.size > MAX_SESSIONS) dropOldest(entries);
    save();
    onChanged?.(sessionID);
  };

  const forget = (sessionID: string) => {
    if (!entries.delete(sessionID)) return;
    save();
    onChanged?.(sessionID);
  };

  return {
    read(sessionID) {
      const entry = entries.get(sessionID);
      if (!entry) return null;
      const { snapshot, answerTokens, summaryTokens } = entry;
      const compaction = summaryTokens === null ? null : { summaryTokens };
      if (!snapshot) return { estimate: null, compaction };
      const hubTokens = hubTools().reduce<number>((sum, tool) => sum + (toolTokens(tool)?.tokens ?? 0), 0);
      const systemTools = snapshot.systemTools + hubTokens;
      const messages = snapshot.messages + answerTokens;
      return { estimate: { ...snapshot, systemTools, messages, connectorTools }, compaction };
    },
    recordSnapshot(sessionID, snapshot) {
      const entry = entries.get(sessionID);
      // Until the chat's next answer, the window shows what there was before the summary.
      const summarised = entry !== undefined && entry.summaryTokens !== null;
      write(sessionID, summarised ? { ...entry, afterCompaction: snapshot } : { ...EMPTY_ENTRY, snapshot });
    },
    recordAnswer(sessionID, tokens) {
      onAnswer?.(sessionID);
      const entry = entries.get(sessionID);
      if (!entry) return;
      const snapshot = entry.afterCompaction ?? entry.snapshot;
      if (snapshot) write(sessionID, { ...EMPTY_ENTRY, snapshot, answerTokens: tokens });
      else forget(sessionID);
    },
    recordSummary(sessionID, tokens) {
      const entry = entries.get(sessionID) ?? EMPTY_ENTRY;
      write(sessionID, { ...entry, afterCompaction: null, summaryTokens: tokens });
    },
    forget,
    discard(sessionID) {
      discarded.add(sessionID);
      if (discarded.size > MAX_DISCARDED_SESSIONS) dropOldest(discarded);
      forget(sessionID);
    },
    setConnectorTools(tools) {
      connectorTools = byConnector(tools);
    },
    flush: async () => saving ?? undefined,
  };
}

function dropOldest(kept: Map<string, unknown> | Set<string>): void {
  for (const id of kept.keys()) {
    kept.delete(id);
    return;
  }
}

/** What the model reads of a tool, or null for what is none. */
function toolTokens(tool: unknown): NamedTokens | null {
  if (!isJsonObject(tool) || typeof tool.name !== 'string' || tool.name === '') return null;
  return { name: tool.name, tokens: contextTokens(JSON.stringify(tool)) };
}

/** One row a connector, in the order of their first tools. */
function byConnector(tools: readonly unknown[]): readonly NamedTokens[] {
  const rows = new Map<string, number>();
  for (const tool of tools) {
    const sized = toolTokens(tool);
    if (!sized) continue;
    const connector = GATEWAY_SERVICE_TOOLS.has(sized.name) ? SEARCH_TOOLS_PART : sized.name.split(SLUG_END, 1)[0]!;
    rows.set(connector, (rows.get(connector) ?? 0) + sized.tokens);
  }
  return Array.from(rows, ([name, tokens]) => ({ name, tokens }));
}
