import { asJsonObject } from '../../../contract/json-object.ts';
import { BROWSER_TAB_METADATA } from '../../../contract/tool-names.ts';
import type { BrowserTab } from '../../../shared/browser-thread.ts';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import type { AnswerSign } from './marked-lines.ts';
import { text } from './wording/phrases.ts';
import { hasBrowserLabel } from './wording/step-wording.ts';

/** Where a browser step acted. */
export interface BrowserPlace {
  readonly tabId: string | null;
  /** The host, without "www". */
  readonly site: string | null;
  /** Pictures of the page, as data addresses. */
  readonly images: readonly string[];
  readonly sign?: AnswerSign;
}

/** Where a call acted in the chat's browser; null for other calls. */
export function browserPlace({
  toolName,
  args,
  artifact,
}: Pick<ToolCallPart, 'toolName' | 'args' | 'artifact'>): BrowserPlace | null {
  if (!hasBrowserLabel(toolName)) return null;
  const tab = asJsonObject(artifact?.metadata?.[BROWSER_TAB_METADATA]);
  return {
    tabId: text(tab, 'id') ?? text(args, 'tabId'),
    site: siteOf(text(tab, 'url') ?? text(args, 'url')),
    images: artifact?.images ?? [],
  };
}

/** The host of a web page, without "www". */
export function siteOf(address: string | null): string | null {
  if (!address || !URL.canParse(address)) return null;
  const { protocol, hostname } = new URL(address);
  return protocol === 'http:' || protocol === 'https:' ? hostname.replace(/^www\./, '') : null;
}

type TabJump = { readonly kind: 'show'; readonly tabId: string } | { readonly kind: 'closed' };

/** Whether the tab that a step acted in can still be shown. */
export const tabJump = (tabId: string, openTabIds: readonly string[]): TabJump =>
  openTabIds.includes(tabId) ? { kind: 'show', tabId } : { kind: 'closed' };

/** What the agent waits for the person to do in the browser. */
export type BrowserHandover = BrowserTab['handover'];

const HANDOVER_LINES: Readonly<Record<NonNullable<BrowserHandover>, string>> = {
  save: 'Жду, пока вы проверите и сохраните',
};

/** How a running browser step is told while the browser waits for the person. */
export const handoverLineOf = (toolName: string, handover: BrowserHandover): string | null =>
  handover && hasBrowserLabel(toolName) ? HANDOVER_LINES[handover] : null;

export const isHandoverLine = (label: string) => Object.values(HANDOVER_LINES).includes(label);
