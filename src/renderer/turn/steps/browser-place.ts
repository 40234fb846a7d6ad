import { asJsonObject } from '../../../contract/json-object.ts';
import { BROWSER_TAB_METADATA } from '../../../contract/tool-names.ts';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { hasBrowserLabel } from './describe-tool.ts';
import type { BrowserPlace } from './turn-step.ts';
import { text } from './wording/described-call.ts';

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

export type TabJump = { readonly kind: 'show'; readonly tabId: string } | { readonly kind: 'closed' };

/** Whether the tab that a step acted in can still be shown. */
export const tabJump = (tabId: string, openTabIds: readonly string[]): TabJump =>
  openTabIds.includes(tabId) ? { kind: 'show', tabId } : { kind: 'closed' };
