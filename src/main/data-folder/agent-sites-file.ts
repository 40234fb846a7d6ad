import { jsonObjectIn } from '../../shared/json-object-in.ts';
import { isAgentSite, isSiteName } from '../../shared/site-address.ts';

/** In each account's own folder: the sites on which the person lets the agent act. */
export const AGENT_SITES_FILE = 'browser-agent-sites.json';

export const MAX_AGENT_SITES = 1000;

export interface StoredAgentSites {
  readonly version: 1 | 2;
  readonly sites: readonly string[];
}

/** Null for a text that isn't such a file. Entries that aren't sites are left out. */
export function parseAgentSites(text: string): StoredAgentSites | null {
  const { version, sites } = jsonObjectIn(text) ?? {};
  if (!Array.isArray(sites)) return null;
  if (version === 2) return { version, sites: agentSitesAmong(sites) };
  if (version === 1)
    return { version, sites: agentSitesAmong(sites.filter(isSiteName).map((host) => `https://${host}`)) };
  return null;
}

export function agentSitesText(sites: Iterable<string>): string {
  return `${JSON.stringify({ version: 2, sites: [...sites] })}\n`;
}

function agentSitesAmong(entries: readonly unknown[]): readonly string[] {
  return [...new Set(entries.filter(isAgentSite))].slice(0, MAX_AGENT_SITES);
}
