/*
 * Answers `document_read` calls by checking the arguments, asking the connected editor for one
 * view of the document and cutting the reply to a character budget. Bad arguments are refused
 * first, then `onOpenDocument` supplies the channel, then the editor's capabilities are checked,
 * and only after that does a request go out. The reply is parsed by the schema of the layer or
 * strategy that was asked for; a reply of another shape gives null and so the unreadable answer.
 */
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import {
  READ_LAYERS,
  READ_STRATEGIES,
  type ReadLayer,
  type ReadOwnReply,
  type ReadStrategy,
  readCommentsReplySchema,
  readOutlineReplySchema,
  readOwnReplySchema,
  readRevisionsReplySchema,
  readTextReplySchema,
  WORD_READ,
} from '../../../contract/word-driver.ts';
import { cutText } from '../../../shared/cut-text.ts';
import { onOpenDocument, unreadableAnswer } from '../hub/office-program.ts';
import { DEFAULT_READ_CHARS, jsonAnswer, MAX_READ_CHARS, refusalAnswer, withinBudget } from '../hub/tool-answer.ts';
import { type HubContext, READ_TIMEOUT_MS, type ToolArguments } from '../hub/toolset.ts';
import { WORD } from './open-document.ts';

/** What a paragraph's address and the names around its text cost. */
const PARAGRAPH_OVERHEAD = 24;

const isOneOf = <Value extends string>(values: readonly Value[], value: unknown): value is Value =>
  values.some((one) => one === value);

/** Answers `document_read`. */
export async function readDocument(args: ToolArguments, context: HubContext): Promise<CallToolResult> {
  const { documentId, strategy = 'text', layer = 'approved', maxChars = DEFAULT_READ_CHARS } = args;
  const invalid = (message: string) => refusalAnswer('invalid_arguments', message);
  if (typeof documentId !== 'string') return invalid('documentId is required.');
  if (!isOneOf(READ_STRATEGIES, strategy)) return invalid('strategy is text or outline.');
  if (!isOneOf(READ_LAYERS, layer)) return invalid('layer is approved, revisions, comments or own.');
  if (layer === 'own' && strategy === 'outline') return invalid('layer own is read with strategy text.');
  // Anything but an integer becomes 0, so the range check below refuses it as well: the string
  // "500" and the number 1.5 both end as 0, which is under 1.
  const budget = Number.isInteger(maxChars) ? Number(maxChars) : 0;
  if (budget < 1 || budget > MAX_READ_CHARS) return invalid(`maxChars is an integer from 1 to ${MAX_READ_CHARS}.`);

  const { registry, readTimeoutMs = READ_TIMEOUT_MS } = context;
  return onOpenDocument({ program: WORD, args, context }, async ({ key, channel, capabilities }) => {
    // The approved layer is named by its strategy, the others by themselves: `outline` on
    // `approved` needs `read.outline`, while `outline` on `comments` needs `read.comments`.
    const what = layer === 'approved' ? strategy : layer;
    if (!capabilities.includes(`read.${what}`)) {
      return refusalAnswer('not_supported', `the connected editor cannot read ${what} yet.`);
    }
    // Taken before the reading: an edit in between makes it old.
    const readMark = registry.readMark(documentId);
    const reply = await channel.request(WORD_READ, { key, strategy, layer, maxChars: budget }, readTimeoutMs);
    const reading = readingFrom(reply, { strategy, layer, budget });
    return reading ? jsonAnswer({ documentId, readMark, layer, ...reading }) : unreadableAnswer(WORD);
  });
}

interface Asked {
  readonly strategy: ReadStrategy;
  readonly layer: ReadLayer;
  readonly budget: number;
}

/** What the model gets of the driver's reply; null when that has another shape. */
function readingFrom(reply: unknown, { strategy, layer, budget }: Asked): object | null {
  // The layer decides before the strategy does, so revisions and comments come back in the same
  // form whether text or outline was asked for.
  if (layer === 'revisions') {
    const { data } = readRevisionsReplySchema.safeParse(reply);
    if (!data) return null;
    const { kept: revisions, cutAt } = withinBudget(data.revisions, budget);
    // Either side can have cut the list: the budget here, or the driver before it replied.
    return { revisions, truncated: cutAt !== null || data.truncated === true, ...viewWarning(data) };
  }
  if (layer === 'comments') {
    const { data } = readCommentsReplySchema.safeParse(reply);
    if (!data) return null;
    const { kept: comments, cutAt } = withinBudget(data.comments, budget);
    return { comments, truncated: cutAt !== null || data.truncated === true };
  }
  if (strategy === 'outline') {
    const { data } = readOutlineReplySchema.safeParse(reply);
    if (!data) return null;
    const { kept: headings, cutAt } = withinBudget(data.headings, budget);
    return { strategy, headings, truncated: cutAt !== null || data.truncated === true, ...viewWarning(data) };
  }
  const { data } = (layer === 'own' ? readOwnReplySchema : readTextReplySchema).safeParse(reply);
  if (!data) return null;
  const { kept: paragraphs, isCut, returnedChars } = paragraphsWithinBudget(data.paragraphs, budget);
  const truncated = isCut || !data.complete;
  const note = `Only the first ${returnedChars} characters are shown; the rest of the document was not read.`;
  return { strategy, paragraphs, returnedChars, truncated, ...(truncated && { note }), ...viewWarning(data) };
}

function viewWarning({ viewPinned }: { readonly viewPinned?: boolean | undefined }) {
  // Only an explicit false warns; a reply that leaves the field out adds nothing.
  if (viewPinned !== false) return {};
  return {
    warning:
      'The editor could not switch how it shows revisions, so pending deletions may be missing from this reading.',
  };
}

/**
 * Keeps paragraphs from the start until the budget is spent. With a budget of 100 and two
 * paragraphs of 50 characters, the first costs 74, so the second has 100 - 74 - 24 = 2 characters
 * of room and is cut there. `returnedChars` is then 52, as it leaves the overhead out.
 */
function paragraphsWithinBudget(paragraphs: ReadOwnReply['paragraphs'], budget: number) {
  const kept: ReadOwnReply['paragraphs'] = [];
  let spent = 0;
  let returnedChars = 0;
  for (const { start, text: whole, own } of paragraphs) {
    // The first paragraph may use the whole budget, so that even a budget below the overhead can
    // return text.
    const room = kept.length === 0 ? budget : budget - spent - PARAGRAPH_OVERHEAD;
    if (room <= 0) return { kept, isCut: true, returnedChars };
    const text = whole.length > room ? cutText(whole, room) : whole;
    kept.push({ start, text, ...(own && { own }) });
    returnedChars += text.length;
    spent += text.length + PARAGRAPH_OVERHEAD;
    // A cut paragraph has to be the last one, or the text returned would have a gap in it.
    if (text !== whole) return { kept, isCut: true, returnedChars };
  }
  return { kept, isCut: false, returnedChars };
}
