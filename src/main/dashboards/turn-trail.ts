import { asJsonObject, type JsonObject } from '../../contract/json-object.ts';
import { BROWSER_TAB_METADATA, GATEWAY_PREFIX } from '../../contract/tool-names.ts';
import { allCompletedCalls, type CompletedCall } from '../../shared/completed-calls.ts';
import type { EngineMessage } from '../../shared/engine-session.ts';
import { NOTE_KIND_MARK } from '../../shared/message-marks.ts';
import { searchResults } from '../../shared/search-results.ts';

interface PersonsMessage {
  readonly id: string;
  readonly text: string;
}

/** What a chat has seen, by which the sources of a dashboard are checked. */
export interface TurnTrail {
  /** Addresses that were opened in this turn, then those that a search found. */
  readonly pages: readonly string[];
  /** What connectors have answered in this turn. */
  readonly connectorAnswers: readonly string[];
  /** Of the whole chat. */
  readonly messages: readonly PersonsMessage[];
  /** The message that opened the turn. */
  readonly turnMessage: string | null;
}

/** Of the turn that holds this message; of the last one where it can't be found. */
export function turnTrail(history: readonly EngineMessage[], messageId: string | null): TurnTrail {
  const place = history.findIndex(({ info }) => info.id === messageId);
  const start = (place < 0 ? history : history.slice(0, place + 1)).findLastIndex(opensTurn);
  const later = start < 0 ? [] : history.slice(start + 1);
  const next = later.findIndex(opensTurn);
  const calls = allCompletedCalls(next < 0 ? later : later.slice(0, next));
  return {
    pages: [...calls.flatMap(openedPages), ...calls.flatMap(foundPages)],
    connectorAnswers: calls.flatMap(({ tool, call }) => (isConnectorTool(tool) ? textsIn(call.output) : [])),
    messages: history.filter(({ info }) => info.role === 'user').flatMap(personsMessage),
    turnMessage: textsIn(history[start]?.info.id)[0] ?? null,
  };
}

const textsIn = (...values: readonly unknown[]) =>
  values.filter((value): value is string => typeof value === 'string' && value !== '');

const isConnectorTool = (tool: string) => tool.startsWith(GATEWAY_PREFIX) || tool === 'read_mcp_resource';

function openedPages({ tool, call }: CompletedCall): readonly string[] {
  const { url } = asJsonObject(asJsonObject(call.metadata)[BROWSER_TAB_METADATA]);
  return textsIn(url, tool === 'webfetch' && asJsonObject(call.input).url);
}

const foundPages = ({ tool, call }: CompletedCall): readonly string[] =>
  tool === 'websearch' ? textsIn(call.output).flatMap((output) => searchResults(output).map(({ url }) => url)) : [];

function personsMessage({ info, parts }: EngineMessage): readonly PersonsMessage[] {
  const text = textsIn(...parts.filter(isSaid).map((part) => part.text)).join('\n');
  return typeof info.id === 'string' && text !== '' ? [{ id: info.id, text }] : [];
}

/** What is put into a message for the model isn't the person's; the notes that the application posts are read as theirs. */
const isSaid = ({ type, synthetic, metadata }: Readonly<JsonObject>) =>
  type === 'text' && (synthetic !== true || typeof asJsonObject(metadata)[NOTE_KIND_MARK] === 'string');

/** When a long turn is summed up on its way, the engine goes on with a message of its own, which opens none. */
function opensTurn({ info, parts }: EngineMessage): boolean {
  const isEngines = parts.length > 0 && parts.every((part) => part.type === 'compaction' || isAdded(part));
  return info.role === 'user' && !isEngines;
}

const isAdded = (part: Readonly<JsonObject>) => part.type === 'text' && !isSaid(part);
