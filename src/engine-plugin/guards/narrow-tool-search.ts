import type { JsonObject } from '../../contract/json-object.ts';
import { jsonObjectIn } from '../../shared/json-object-in.ts';
import { askApplication, type ToolHost, wholeText } from '../calls/ask-application.ts';
import { chatOf, SESSION_CHECK_MS } from '../engine-conversations.ts';

/** Asked of the browser's route in place of a tool: whether the chat has read a web page. */
const PAGE_READ_QUERY = 'page_read';

/** A chat that has read web pages finds only connector tools that read: a page's text must not lead to a change. */
export async function narrowToolSearch(host: ToolHost, sessionID: string, args: JsonObject): Promise<void> {
  if (await hasReadPage(host, sessionID).catch(() => true)) args[host.settings.contract.readOnlyArgument] = true;
}

async function hasReadPage({ client, settings }: ToolHost, session: string): Promise<boolean> {
  const signal = AbortSignal.timeout(SESSION_CHECK_MS);
  const sessionID = await chatOf(client, session, signal);
  const answer = await askApplication(settings, {
    url: settings.browserUrl,
    body: { sessionID, tool: PAGE_READ_QUERY },
    signal,
  });
  return jsonObjectIn(await wholeText(answer))?.read !== false;
}
