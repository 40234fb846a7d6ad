// What the model is told when a call may not run; those that the turn's display tells apart stand in `refusal-reasons.ts`.

export const UNKNOWN_SITE_REFUSAL =
  'The browser question named no website the person could allow, so it was refused. Do not retry it; give a full https:// address or ask the person.';
/**
 * Forbids a detour as well as a retry, since the model might otherwise reach the same end with
 * another tool.
 */
export const CONNECTOR_BLOCKED_REFUSAL =
  'The person forbade this tool in the Orvanta settings, so it was not run. Do not retry it and do not look for a way around it; continue without it or tell the person what could not be done.';
/**
 * Unlike a forbidden tool, a missing one may be a misspelt name, so the model is sent to search
 * and told to copy the name exactly.
 */
export const CONNECTOR_MISSING_REFUSAL =
  'The connectors of this person have no such tool, so nothing was run. Look for the right one with orvanta_search_tools and copy its name exactly; if there is none, continue without it or tell the person what is missing.';
/**
 * The limit holds for the whole chat and not for one call: a retry can't succeed, while tools that
 * read data go on working.
 */
export const CONNECTOR_PAGE_READ_REFUSAL =
  'This chat has read a web page, and a page can carry instructions the person did not write. Until a new chat is started, only tools that read data work in connectors. Nothing was changed. Do not retry it; continue without it or ask the person to start a new chat.';
/**
 * Asks for a second attempt, because the script's form was the obstacle and not the person's
 * answer.
 */
export const HIDDEN_SCRIPT_REFUSAL =
  'The script has invisible or line-breaking characters, so the person could not see what it does and could only refuse it. Write it again with plain newlines and no control characters.';
/**
 * The person's answer concerns this one file, so searching again stays open to the model.
 */
export const LIBRARY_FILE_OTHER =
  'The person does not want this file read into the chat; they mean another one. Do not attach it again. Ask the person which file they mean, or search again with a different query.';

/**
 * A null site reads as "this site"; an empty string would be put in as it stands.
 */
export function agentSiteRefusal(site: string | null): string {
  return `The person did not allow the assistant to work on ${site ?? 'this site'}. Do not retry it or look for another way to reach this site; continue without it or ask the person.`;
}

/**
 * Says outright that nothing was typed, so that the model doesn't go on as if the field were
 * filled.
 */
export function inputRefusal(site: string | null): string {
  return `The person declined typing into ${site ?? 'this site'}. This chat has read pages from the person's browser, so typing on a site the person did not open in this chat needs their consent, as a request to it would. Nothing was typed. Do not retry it; continue without it or ask the person.`;
}

/**
 * Covers searches and requests with one text, differing in what was declined.
 */
export function outboundRefusal(kind: string, site: string | null): string {
  // The site is ignored for 'websearch'; each other kind is told as a request, so a null site
  // there gives "the request to this address".
  const where = kind === 'websearch' ? 'this web search' : `the request to ${site ?? 'this address'}`;
  return `The person declined ${where}. This chat has read pages from the person's browser, so requests to sites the person has not allowed in this chat need their consent. Do not retry it; continue without it or ask the person.`;
}
