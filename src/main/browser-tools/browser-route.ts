/*
 * Turns one request from the engine's plugin into one run of a browser tool, or into a plain
 * answer on whether a chat has read pages. The body is checked against a schema first, and the
 * shape of the result decides between the two. A run has one abort signal, one clock and one map
 * of the tabs it works in, and that work is ended however the run finishes. News of tabs is noted
 * just before the answer goes out.
 */
import { z } from 'zod';
import { BROWSER_OUTCOME_METADATA, BROWSER_TAB_METADATA } from '../../contract/tool-names.ts';
import { isAgentOrigin } from '../../shared/site-address.ts';
import type { AgentTabs } from '../browser/agent/agent-tabs.ts';
import type { BrowserReads } from '../browser/browser-reads.ts';
import { faultKind, type Logger } from '../log/logger.ts';
import { answerJson, type Route } from '../loopback/loopback-endpoint.ts';
import { chatSessionIdSchema, readPluginCall } from '../tools/endpoint/read-plugin-call.ts';
import { isBrowserTool, runBrowserTool } from './run-browser-tool.ts';
import type { ToldTabs } from './told-tabs.ts';
import type { ToolAnswer } from './tool-run.ts';

const MAX_BODY_BYTES = 65_536;
const MAX_SITE_CONSENTS = 8;

/**
 * The first shape that fits wins and drops keys it doesn't name, so a page_read never carries
 * args, while the second fills in {} when none are sent. The handler tells the two apart by that
 * key alone.
 */
const callSchema = z.union([
  z.object({ tool: z.literal('page_read'), sessionID: chatSessionIdSchema }),
  z.object({
    tool: z.string().refine(isBrowserTool),
    sessionID: chatSessionIdSchema,
    conversation: chatSessionIdSchema.optional(),
    message: z.string().optional(),
    args: z.record(z.string(), z.json()).default({}),
    consented: z.array(z.string().refine(isAgentOrigin)).max(MAX_SITE_CONSENTS).default([]),
  }),
]);

export interface BrowserRouteDeps {
  readonly tabs: AgentTabs;
  readonly reads: BrowserReads;
  readonly told: ToldTabs;
  /** Whether the person lets the agent work there once and for all. */
  readonly isSiteAllowed: (site: string) => boolean;
  readonly logger: Logger;
}

/** Answers the engine's plugin for the tools of the browser, and whether a chat has read pages. */
export function createBrowserRoute({ tabs, reads, told, isSiteAllowed, logger }: BrowserRouteDeps): Route {
  return {
    async handle(request, response) {
      const call = await readPluginCall(request, response, {
        schema: callSchema,
        limitBytes: MAX_BODY_BYTES,
        unreadable: 'invalid_tool_call',
      });
      if (!call) return;
      const { sessionID } = call;
      if (!('args' in call)) return answerJson(response, 200, { read: reads.hasRead(sessionID) });

      // The engine hangs up when the answer isn't wanted any more.
      const stopped = new AbortController();
      // The event also comes after an ordinary answer, but by then the answer has been written.
      response.once('close', () => stopped.abort());
      const { signal } = stopped;
      const caller = { conversation: call.conversation ?? sessionID, message: call.message };
      const work = new Map<string, () => void>();
      const start = performance.now();
      try {
        const answer = await runBrowserTool({
          ...{ ...call, tabs, reads, known: told.knownTo(caller), isSiteAllowed, signal },
          // A tab named twice keeps its first end function, so its work begins once and is ended
          // once.
          workIn: (tabId) => work.set(tabId, work.get(tabId) ?? tabs.agentAtWork(sessionID, tabId)),
          timeLine: () => `\n⏱ ${Math.round(performance.now() - start)} мс`,
        });
        // Nobody gets this answer, so its tabs must not be noted as told.
        if (signal.aborted) return;
        // The model reads none that asks the person something: another call follows.
        const news = answer.tabNews ?? (answer.tab && { active: answer.tab.id });
        if (news && !answer.consent) told.tell(caller, news);
        answerJson(response, 200, replyOf(answer));
      } catch (error) {
        // A failure after the stop has nobody to go to and is only logged; an earlier one goes on
        // to the caller.
        if (!signal.aborted) throw error;
        logger.warn('Browser tool failed after the call was stopped', faultKind(error));
      } finally {
        for (const end of work.values()) end();
      }
    },
  };
}

/** What the plugin gets. The engine keeps the metadata with the call. */
export interface BrowserReply extends Omit<ToolAnswer, 'outcome' | 'tab' | 'tabNews'> {
  readonly metadata: {
    readonly [BROWSER_OUTCOME_METADATA]: ToolAnswer['outcome'];
    readonly [BROWSER_TAB_METADATA]?: ToolAnswer['tab'];
  };
}

/**
 * The news of tabs is taken out because the route has used it by then, and without a tab its key
 * is left out altogether.
 */
const replyOf = ({ outcome, tab, tabNews: _, ...answer }: ToolAnswer): BrowserReply => ({
  ...answer,
  metadata: { [BROWSER_OUTCOME_METADATA]: outcome, ...(tab && { [BROWSER_TAB_METADATA]: tab }) },
});
