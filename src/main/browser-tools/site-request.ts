import { agentSiteTargetOf } from '../../shared/site-address.ts';
import { listedUrl } from '../browser/address-secrets.ts';
import type { TabSummary } from '../browser/agent/agent-tabs.ts';
import { type SiteRequest, type ToolAnswer, type ToolRun, tabNow } from './tool-run.ts';

type Asking = Pick<ToolRun, 'consented' | 'isSiteAllowed'>;

interface Purpose {
  readonly navigation?: boolean;
  readonly input?: boolean;
  readonly follow?: SiteRequest['follow'];
}

/** Null when the agent may be there. */
export function siteRequest(
  { consented, isSiteAllowed }: Asking,
  address: string,
  { navigation = false, input = false, follow }: Purpose = {},
): SiteRequest | null {
  const target = agentSiteTargetOf(address);
  if (!target || consented.includes(target.origin)) return null;
  const { host, origin, site } = target;
  const allowed = site !== null && isSiteAllowed(site);
  // An address can carry away what the chat has read: the window knows whether to ask about that.
  if (allowed && !navigation && !input) return null;
  const url = navigation ? address : listedUrl(address);
  return {
    host,
    origin,
    site,
    url,
    frame: false,
    navigation,
    ...(input && { input }),
    allowed,
    retry: !follow,
    ...(follow && { follow }),
  };
}

/** The person's own tabs are read without a question. */
export const requestForTab = (asking: Asking, tab: TabSummary, follow?: SiteRequest['follow']) =>
  tab.openedBy === 'assistant' || tab.steered
    ? siteRequest(asking, tab.siteAddress, { ...(follow && { follow }) })
    : null;

/** Nothing is told of a site to which the tab has gone on meanwhile, until the person agrees to it. */
export async function unlessElsewhere(
  run: ToolRun,
  tab: TabSummary,
  tell: (now: TabSummary) => ToolAnswer,
): Promise<ToolAnswer> {
  const now = await tabNow(run, tab);
  const consent = requestForTab(run, now);
  return consent ? askFirst(consent) : tell(now);
}

export const askFirst = (consent: SiteRequest): ToolAnswer => ({
  outcome: 'consent-needed',
  output: `The person has to allow the assistant to work on ${consent.site ?? consent.origin} first.`,
  consent,
});
