import { asJsonObject, isJsonObject, type JsonObject } from '../../contract/json-object.ts';
import { BROWSER_OUTCOME_METADATA, BROWSER_SITE } from '../../contract/tool-names.ts';
import type { BrowserOutcome } from '../../shared/browser-outcome.ts';
import { jsonObjectIn } from '../../shared/json-object-in.ts';
import { messageOf } from '../../shared/message-of.ts';
import { chatOf } from '../engine-conversations.ts';
import type { ToolContext, ToolResult } from '../engine-interface.ts';
import { askApplication, type ToolHost } from './ask-application.ts';
import { showProgress } from './show-progress.ts';

/** Questions about sites within one call. */
const MAX_SITE_CONSENTS = 8;
const NO_ANSWER = 'Orvanta browser gave no answer';

interface BrowserCall {
  readonly tool: string;
  readonly args: JsonObject;
}

/** Runs a tool of the browser. It may ask for sites on the way, and then goes on with the person's word. */
export async function forward(
  host: ToolHost,
  tool: string,
  args: JsonObject,
  context: ToolContext,
): Promise<ToolResult> {
  const sessionID = await chatOf(host.client, context.sessionID, context.abort);
  const caller = { conversation: context.sessionID, message: context.messageID };
  const consented: string[] = [];
  const before: JsonObject[] = [];
  let next: BrowserCall | null = { tool, args };
  let answer: JsonObject = {};
  while (next) {
    answer = await call(host, { ...next, ...caller, sessionID, ...(consented.length > 0 && { consented }) }, context);
    const { consent } = answer;
    if (!isJsonObject(consent)) break;
    if (consented.length === MAX_SITE_CONSENTS || typeof consent.origin !== 'string') {
      throw new Error('Orvanta browser asked about too many sites in one call; try again');
    }
    const isDone = consent.retry === false;
    try {
      await askAboutSite(consent, context);
    } catch (error) {
      if (!isDone || context.abort.aborted) throw error;
      return resultOf(siteRefused(answer, messageOf(error)), before);
    }
    consented.push(consent.origin);
    if (!isDone) continue;
    // What was asked for has happened: only what follows is still to be done.
    next = callIn(consent.follow);
    if (next) before.push(answer);
  }
  return resultOf(answer, before);
}

/** A refusal takes nothing back: the call has done its work, and the page is open. */
const siteRefused = ({ output, metadata }: JsonObject, why: string): JsonObject => ({
  output: `${output}\n${why}`,
  metadata: { ...asJsonObject(metadata), [BROWSER_OUTCOME_METADATA]: 'site-refused' satisfies BrowserOutcome },
});

function callIn(follow: unknown): BrowserCall | null {
  if (!isJsonObject(follow) || typeof follow.tool !== 'string') return null;
  return { tool: follow.tool, args: asJsonObject(follow.args) };
}

function resultOf({ output, metadata, attachments }: JsonObject, before: readonly JsonObject[]): ToolResult {
  if (typeof output !== 'string') throw new Error('Orvanta browser gave no output');
  const whole = [...before.map((earlier) => earlier.output), output].join('\n');
  // What has come of the call is what came of its first part, wherever the tab is by now.
  const told = { ...asJsonObject(metadata), ...asJsonObject(before[0]?.metadata) };
  const extras = {
    ...(Object.keys(told).length > 0 && { metadata: told }),
    ...(Array.isArray(attachments) && attachments.length > 0 && { attachments }),
  };
  return Object.keys(extras).length > 0 ? { output: whole, ...extras } : whole;
}

async function call({ settings }: ToolHost, body: JsonObject, context: ToolContext): Promise<JsonObject> {
  const answer = await askApplication(settings, { url: settings.browserUrl, body, signal: context.abort });
  if (!answer.ok) throw new Error(`Orvanta browser answered ${answer.status}`);
  return answerOf(answer.text, context);
}

/** The last record of the stream is the answer; those before it say how far the tool has come. */
export async function answerOf(
  text: AsyncIterable<string>,
  context: Pick<ToolContext, 'metadata'>,
): Promise<JsonObject> {
  let answer: JsonObject | null = null;
  for await (const line of linesOf(text)) {
    if (line.trim() === '') continue;
    const record = jsonObjectIn(line);
    if (!record) throw new Error(NO_ANSWER);
    if ('progress' in record) void showProgress(record.progress, context);
    else answer = record;
  }
  if (!answer) throw new Error(NO_ANSWER);
  return answer;
}

async function* linesOf(text: AsyncIterable<string>) {
  let line = '';
  for await (const piece of text) {
    const [first = '', ...rest] = piece.split('\n');
    line += first;
    for (const next of rest) {
      yield line;
      line = next;
    }
  }
  yield line;
}

function askAboutSite(consent: JsonObject, context: ToolContext): Promise<void> {
  const { host, site, url, frame, navigation, allowed, input } = consent;
  return context.ask({
    permission: BROWSER_SITE,
    patterns: [String(host)],
    always: [],
    metadata: { host, site, url, frame, navigation, allowed, ...(input === true && { input }) },
  });
}
