/*
 * Offers the document tools to the hub and answers calls to them. The registry is what both halves
 * rest on: the offer is drawn from the capabilities the editors declare there, and a call is
 * checked against it for a connected editor before reads and edits go on to their own modules.
 * Status is put together here and is the one call that gets a plain answer without an editor. Of
 * the status, the selection alone needs a round trip to Word, so it has a time limit and may come
 * back null.
 */
import type { CallToolResult, Tool } from '@modelcontextprotocol/sdk/types.js';
import { DOCUMENT_PROFILE } from '../../../contract/document-driver.ts';
import {
  READ_LAYERS,
  READ_STRATEGIES,
  type SelectionReply,
  selectionReplySchema,
  WORD_SELECTION,
} from '../../../contract/word-driver.ts';
import { cutText } from '../../../shared/cut-text.ts';
import type { DocumentRegistry } from '../hub/document-registry.ts';
import { DEFAULT_READ_CHARS, jsonAnswer, MAX_READ_CHARS, refusalAnswer, textAnswer } from '../hub/tool-answer.ts';
import { describeTool } from '../hub/tool-description.ts';
import type { HubContext, Toolset } from '../hub/toolset.ts';
import { editDocument, editTool } from './document-edit.ts';
import { readDocument } from './document-read.ts';
import { DOCUMENT_ID } from './open-document.ts';

/**
 * A person's selection is a side detail of the status, so Word gets three seconds for it and the
 * answer then goes out without it.
 */
const SELECTION_TIMEOUT_MS = 3000;
const SELECTION_CHARS = 500;

const CONNECT_HINT =
  'Word is not connected to Orvanta. Ask the person to open the document in Word and press «Подключиться» on the Orvanta button in the Word ribbon, then call document_status again.';

/**
 * The parameters are taken from describeTool itself, so a change to its signature shows up as a
 * type error in the declarations below.
 */
const tool = (name: string, ...description: Parameters<typeof describeTool>): Tool => ({
  name,
  ...describeTool(...description),
});

const STATUS_TOOL = tool(
  'document_status',
  'Documents open in the connected editor (Word): ids, which one is active, the selection and size metrics. Call it first in any task about a document; the orvanta-documents skill has the details and examples.',
  {},
);

const READ_TOOL = tool(
  'document_read',
  'Read a document. Truncation is always marked, and the answer says whether it is the approved text or pending tracked changes. Every answer carries readMark, the state of the document it was read in: pass it with the document_edit built from this reading.',
  {
    documentId: DOCUMENT_ID,
    strategy: {
      type: 'string',
      enum: READ_STRATEGIES,
      description:
        'text: paragraphs from the start, each with the address where it starts in the document, empty ones as ""; outline: headings with levels and addresses. Address a place by its paragraph\'s start and the quoted text; an offset inside a paragraph is not an address. Default text.',
    },
    layer: {
      type: 'string',
      enum: READ_LAYERS,
      description:
        "approved: the text as it stands, pending insertions left out and pending deletions still in; revisions: the pending tracked changes themselves; comments: the comments with the text they are on, the assistant's own with the id from the edit receipt; own (strategy text): the text as it reads with your own pending changes made — your insertions in, your deletions out, other authors' changes as in approved — each paragraph holding your pending changes marked own: true. Default approved.",
    },
    maxChars: {
      type: 'integer',
      minimum: 1,
      maximum: MAX_READ_CHARS,
      description: `Budget in characters for any reading, default ${DEFAULT_READ_CHARS}.`,
    },
  },
  ['documentId'],
);

const ESCAPE_TOOL = tool(
  'document_escape',
  "Raw call into the editor's object model for what no declared operation covers. The person confirms every call first. Saving, closing and revision control stay forbidden.",
  { documentId: DOCUMENT_ID, call: { type: 'string', description: 'Object model path to invoke.' } },
);

/** Reads and edits the documents that are open in Word. The hub also sends here whatever no other toolset knows. */
export const WORD_TOOLSET: Toolset = {
  names: new Set(['document_status', 'document_read', 'document_edit', 'document_escape']),
  // Works from a fresh snapshot each time it is called, so the list can change when an editor
  // connects, leaves or declares other capabilities.
  offered(registry) {
    const { editors } = registry.snapshot(DOCUMENT_PROFILE);
    // Capabilities of the connected editors are merged into one set: if one declares 'selection'
    // and another 'escape', both count as declared. With no editor the set is empty, and status,
    // read and edit are still offered.
    const declared = new Set(editors.flatMap(({ capabilities }) => capabilities));
    return [STATUS_TOOL, READ_TOOL, editTool(declared), ...(declared.has('escape') ? [ESCAPE_TOOL] : [])];
  },
  async answer(name, args, context) {
    // Names unknown to the other toolsets land here too, so the name is checked before the
    // connection. Otherwise a misspelled tool would be answered with advice to connect Word.
    if (!WORD_TOOLSET.names.has(name)) return refusalAnswer('unknown_tool', `${name} is not a document tool.`);
    const isConnected = context.registry.snapshot(DOCUMENT_PROFILE).editors.length > 0;
    // Must come before the refusal below: having no editor is a valid finding for a status call,
    // so the hint goes out as text, while the other tools are refused with the same words.
    if (name === 'document_status') return isConnected ? status(context) : textAnswer(CONNECT_HINT);
    if (!isConnected) return refusalAnswer('editor_not_connected', CONNECT_HINT);
    if (name === 'document_read') return readDocument(args, context);
    if (name === 'document_edit') return editDocument(args, context);
    return refusalAnswer('not_supported', `the connected editor does not support ${name} yet.`);
  },
};

async function status({ registry }: HubContext): Promise<CallToolResult> {
  const { editors, activeDocumentId, documents } = registry.snapshot(DOCUMENT_PROFILE);
  // The snapshot was taken before this wait, so editors and documents describe the moment of the
  // call, even if something changes while Word is answering.
  const selection = activeDocumentId === null ? null : await selectionOf(registry, activeDocumentId);
  return jsonAnswer({ editors, activeDocumentId, selection, documents });
}

/** Null also when Word doesn't tell: the rest of the status is worth having. */
async function selectionOf(registry: DocumentRegistry, documentId: string) {
  const located = registry.locate(documentId);
  // A document that can't be located, or an editor that doesn't declare the capability, costs no
  // request and no waiting.
  if (!located?.capabilities.includes('selection')) return null;
  const { key } = located;
  let selection: SelectionReply;
  try {
    selection = selectionReplySchema.parse(
      await located.channel.request(WORD_SELECTION, { key }, SELECTION_TIMEOUT_MS),
    );
  } catch {
    // A timeout, a failed request and a reply that doesn't fit the schema all end here, so the
    // caller has one case to handle.
    return null;
  }
  const { start, end, text, inMainText } = selection;
  // The reply names the document it speaks of. If that is another than the one asked about, or the
  // selection lies outside the main text, its positions would mislead when paired with this
  // documentId.
  if (selection.key !== key || !inMainText) return null;
  // start and end span the whole selection even when the text is cut. The flag is judged on the
  // uncut text: 500 characters give false, 501 give true.
  return { documentId, start, end, text: cutText(text, SELECTION_CHARS), truncated: text.length > SELECTION_CHARS };
}
