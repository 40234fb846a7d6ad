import type { Result } from '../../shared/result.ts';
import { agentSiteRefusal, inputRefusal, outboundRefusal } from '../wording/agent-refusals.ts';
import type { Kinship } from './asked-requests.ts';
import type { AgentSiteGrants } from './permission-grants.ts';
import { type PermissionRequest, UNKNOWN_AGENT_SITE } from './permission-request.ts';
import { coveredBySite, type ReplyTexts } from './request-routing.ts';

export type OutboundAnswer = 'once' | 'site' | 'reject';
export type AgentSiteAnswer = 'once' | 'always' | 'reject';

interface SitePorts {
  /** False for a request that is being answered already. */
  begin(request: PermissionRequest): boolean;
  reply(request: PermissionRequest, response: 'once' | 'reject', texts?: ReplyTexts): Promise<Outcome>;
  /** Lets the chat reach the host from now on. */
  allowSite(allowed: { readonly sessionID: string; readonly site: string }): Promise<unknown>;
}

interface AgentSitePorts extends SitePorts {
  /** Lets the agent act there in every chat. */
  allowAgentSite(site: string): Promise<Result<null>>;
}

interface AnswerContext {
  readonly kinship: Kinship;
  /** All that waits for the person by then. */
  waiting(): readonly PermissionRequest[];
}

/** What has come of an answer. */
export interface Outcome {
  /** The answers that didn't arrive: one that allows a site answers others too. */
  readonly lost: readonly { readonly id: string; readonly reason: string }[];
  /** What else went wrong. */
  readonly trouble?: string;
}

/** Whether a chat may send something to a site after it has read the person's pages. */
export async function answerOutbound(
  request: PermissionRequest,
  answer: OutboundAnswer,
  { kinship, waiting }: AnswerContext,
  ports: SitePorts,
): Promise<Outcome> {
  const { kind, sessionID, agentSite } = request;
  const site = request.outbound?.site ?? null;
  if (answer === 'reject') {
    const message = agentSite?.input ? inputRefusal(site) : outboundRefusal(kind, site);
    return ports.reply(request, 'reject', { message });
  }
  const allowed = answer === 'site' && site !== null ? { sessionID: kinship.rootOf(sessionID), site } : null;
  if (allowed) await ports.allowSite(allowed);
  const first = await ports.reply(request, 'once');
  return first.lost.length > 0 || !allowed ? first : release(first, coveredBySite(waiting(), kinship, allowed), ports);
}

/** Whether the agent may act on a website in the person's browser. */
export async function answerAgentSite(
  request: PermissionRequest,
  answer: AgentSiteAnswer,
  { kinship, waiting, grants }: AnswerContext & { readonly grants: Pick<AgentSiteGrants, 'grant'> },
  ports: AgentSitePorts,
): Promise<Outcome> {
  const { site, outboundSite, host, input, outbound } = request.agentSite ?? UNKNOWN_AGENT_SITE;
  if (answer === 'reject') {
    const message = input ? inputRefusal(outboundSite ?? host) : agentSiteRefusal(site ?? host);
    return ports.reply(request, 'reject', { message });
  }
  const sessionID = kinship.rootOf(request.sessionID);
  const kept = answer === 'always' && site !== null ? await ports.allowAgentSite(site) : null;
  const isKept = kept?.ok ?? false;
  if (isKept && outbound && outboundSite !== null) await ports.allowSite({ sessionID, site: outboundSite });
  // The agent may go on there before this answer is known to have arrived.
  const takeBack = site === null ? () => {} : grants.grant(sessionID, site);
  const first = {
    ...(await ports.reply(request, 'once')),
    ...(kept && !kept.ok && { trouble: kept.reason }),
  };
  if (first.lost.length > 0) takeBack();
  if (first.lost.length > 0 || site === null) return first;
  const isCovered = (other: PermissionRequest) => {
    if (other.agentSite?.site !== site) return false;
    const isHere = kinship.rootOf(other.sessionID) === sessionID;
    return other.agentSite.outbound ? isKept && isHere && outbound === true : isKept || isHere;
  };
  return release(first, waiting().filter(isCovered), ports);
}

/** Answers the requests that an answer has made needless, one after another. */
export async function release(
  first: Outcome,
  covered: readonly PermissionRequest[],
  ports: Pick<SitePorts, 'begin' | 'reply'>,
): Promise<Outcome> {
  const lost = [...first.lost];
  for (const request of covered.filter(ports.begin)) lost.push(...(await ports.reply(request, 'once')).lost);
  return { ...first, lost };
}
