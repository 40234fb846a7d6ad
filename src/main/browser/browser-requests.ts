import { z } from 'zod';
import { MAX_ID_LENGTH } from '../../contract/fields.ts';
import { asJsonObject } from '../../contract/json-object.ts';
import type { WebInput } from '../../platform/messages/web-view.ts';
import {
  AGENT_MODES,
  type AgentMode,
  type Bounds,
  MAX_TYPED_LENGTH,
  NAVIGATE_ACTIONS,
  type NavigateAction,
  type TabRef,
} from '../../shared/browser-thread.ts';
import { type Result, refusal, success } from '../../shared/result.ts';
import { isSiteName } from '../../shared/site-address.ts';
import { addressOrSearch, type TypedAddress } from './typed-address.ts';

const MAX_COORDINATE = 100_000;
const MAX_PRESET_SITES = 50;
const MAX_SITE_LENGTH = 2048;
const CHAT_MISSING = 'Откройте чат, чтобы открыть в нём страницу.';
const URL_REFUSAL = 'Такой адрес не открыть: нужен адрес сайта, например ru.wikipedia.org.';

export interface OpenRequest extends TypedAddress {
  readonly sessionID: string;
  readonly tabId?: string;
}

/** The id of a chat or a tab. */
export function readId(value: unknown): string | null {
  return isTextWithin(value, MAX_ID_LENGTH) ? value : null;
}

export function readTabRequest(payload: unknown): TabRef | null {
  const request = asJsonObject(payload);
  const sessionID = readId(request.sessionID);
  const tabId = readId(request.tabId);
  return sessionID !== null && tabId !== null ? { sessionID, tabId } : null;
}

export function readNavigateRequest(payload: unknown): (TabRef & { readonly action: NavigateAction }) | null {
  const tab = readTabRequest(payload);
  const action = NAVIGATE_ACTIONS.find((known) => known === asJsonObject(payload).action);
  return tab && action ? { ...tab, action } : null;
}

export function readAgentModeRequest(
  payload: unknown,
): { readonly sessionID: string; readonly mode: AgentMode } | null {
  const request = asJsonObject(payload);
  const sessionID = readId(request.sessionID);
  const mode = AGENT_MODES.find((known) => known === request.mode);
  return sessionID !== null && mode ? { sessionID, mode } : null;
}

export function readBounds(value: unknown): Bounds | null {
  const { x, y, width, height, scale } = asJsonObject(value);
  if (!isWithin(x, 0) || !isWithin(y, 0) || !isWithin(width, 1) || !isWithin(height, 1)) return null;
  return {
    ...{ x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) },
    // One that is off by a hair would blur every line.
    ...(typeof scale === 'number' && scale >= 0.5 && scale <= 8 && { scale: Math.round(scale * 100) / 100 }),
  };
}

export function readPlaceRequest(payload: unknown): {
  readonly sessionID: string | null;
  readonly bounds: Bounds | null;
} {
  const { sessionID, bounds } = asJsonObject(payload);
  return { sessionID: readId(sessionID), bounds: readBounds(bounds) };
}

export function readAllowSiteRequest(payload: unknown): {
  readonly sessionID: string | null;
  readonly site: string | null;
} {
  const { sessionID, site } = asJsonObject(payload);
  return { sessionID: readId(sessionID), site: isSiteName(site) ? site : null };
}

export function readPresetSitesRequest(
  payload: unknown,
): { readonly sessionID: string; readonly sites: readonly string[] } | null {
  const request = asJsonObject(payload);
  const sessionID = readId(request.sessionID);
  if (sessionID === null || !Array.isArray(request.sites)) return null;
  const sites = request.sites.slice(0, MAX_PRESET_SITES).filter((site) => isTextWithin(site, MAX_SITE_LENGTH));
  return { sessionID, sites };
}

export function readOpenRequest(payload: unknown): Result<OpenRequest> {
  const request = asJsonObject(payload);
  const sessionID = readId(request.sessionID);
  if (sessionID === null) return refusal(CHAT_MISSING);
  const address = isTextWithin(request.url, MAX_TYPED_LENGTH) ? addressOrSearch(request.url) : null;
  if (!address) return refusal(URL_REFUSAL);
  const tabId = readId(request.tabId);
  return success({ sessionID, ...address, ...(tabId !== null && { tabId }) });
}

const point = { x: z.number(), y: z.number() };
const heldKeys = { alt: z.boolean(), control: z.boolean(), meta: z.boolean(), shift: z.boolean() };
const idSchema = z.string().min(1).max(MAX_ID_LENGTH);

const webInput: z.ZodType<WebInput> = z.discriminatedUnion('kind', [
  z.object({
    ...{ kind: z.literal('pointer'), ...point, ...heldKeys },
    type: z.enum(['down', 'move', 'up', 'leave']),
    button: z.number(),
    buttons: z.number(),
    clicks: z.number(),
  }),
  z.object({ kind: z.literal('wheel'), ...point, ...heldKeys, deltaX: z.number(), deltaY: z.number() }),
  z.object({
    ...{ kind: z.literal('key'), ...heldKeys },
    type: z.enum(['down', 'up']),
    key: z.string(),
    code: z.string(),
    keyCode: z.number(),
    location: z.number(),
    repeat: z.boolean(),
  }),
  z.object({ kind: z.literal('composition'), text: z.string(), start: z.number(), end: z.number() }),
  z.object({ kind: z.literal('text'), text: z.string() }),
  z.object({ kind: z.literal('paste'), text: z.string(), html: z.string(), image: z.string().nullable() }),
  z.object({
    ...{ kind: z.literal('files'), ...point },
    type: z.enum(['enter', 'over', 'leave', 'drop']),
    paths: z.array(z.string()),
  }),
  z.object({ kind: z.literal('focus'), focused: z.boolean() }),
  z.object({ kind: z.literal('control'), id: z.number(), value: z.string().nullable() }),
  z.object({ kind: z.literal('copy-picture') }),
]);

/** What the person does in the page of a tab. */
export const inputRequestSchema = z.object({ sessionID: idSchema, tabId: idSchema, inputs: z.array(webInput) });

const isTextWithin = (value: unknown, max: number): value is string =>
  typeof value === 'string' && value !== '' && value.length <= max;

const isWithin = (value: unknown, min: number): value is number =>
  typeof value === 'number' && value >= min && value <= MAX_COORDINATE;
