/** http or https and a host that reads the same to everybody: no name before it, no foreign letters. */
const PLAIN_AUTHORITY = /^https?:\/\/(?:[a-z\d-]+(?:\.[a-z\d-]+)*\.?|\[[\da-f:.]+\])(?::\d{1,5})?(?:[/?#]|$)/i;
const MAX_HOST_CHARS = 253;

/** What an address means to a person who is asked whether the agent may act there. */
export interface AgentSiteTarget {
  readonly host: string;
  readonly origin: string;
  /** The origin where it can be allowed once and for all, else null. */
  readonly site: string | null;
  /** The host under which typing can be allowed in a chat, else null. */
  readonly outboundSite: string | null;
}

/** What people call an allowed site; one without encryption is named as such. */
export const agentSiteLabel = (site: string) => site.replace(/^https:\/\//, '');

/** The host under which a chat is allowed to type, or null when the address doesn't name it plainly. */
export function siteOfAddress(address: string): string | null {
  const url = PLAIN_AUTHORITY.test(address) ? webAddress(address) : null;
  return (url && hostOf(url)) || null;
}

export function agentSiteTargetOf(address: string): AgentSiteTarget | null {
  const url = webAddress(address);
  const host = url && hostOf(url);
  if (!host || host.length > MAX_HOST_CHARS) return null;
  const origin = `${url.protocol}//${host}${url.port && `:${url.port}`}`;
  const outboundSite = siteOfAddress(address);
  return { host, origin, site: outboundSite && origin, outboundSite };
}

/** An origin on which the agent can be allowed to act. */
export function isAgentSite(value: unknown): value is string {
  return isText(value) && agentSiteTargetOf(`${value}/`)?.site === value;
}

export function isAgentOrigin(value: unknown): value is string {
  return isText(value) && agentSiteTargetOf(`${value}/`)?.origin === value;
}

/** A host for which a chat can be allowed to type. */
export function isSiteName(value: unknown): value is string {
  return isText(value) && siteOfAddress(`http://${value}/`) === value;
}

function isText(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}

function webAddress(text: string): URL | null {
  if (!URL.canParse(text)) return null;
  const url = new URL(text);
  return url.protocol === 'http:' || url.protocol === 'https:' ? url : null;
}

function hostOf(url: URL): string {
  return url.hostname.toLowerCase().replace(/\.+$/, '');
}
