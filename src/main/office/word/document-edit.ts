/*
 * Describes the `document_edit` tool to the model and carries out its calls. `editTool` fits the
 * description and the schema to the capabilities that the connected editors declare.
 * `editDocument` has the arguments planned, checks the document's own editor, takes a turn in the
 * registry if the batch changes the document, sends it, and holds the receipt against the
 * operations before it answers. The turn is given back with `unchanged` just where the document
 * counts as untouched. `editAnswer` then adds to the receipt what the model should do next.
 */
import type { CallToolResult, Tool } from '@modelcontextprotocol/sdk/types.js';
import { RPC_EDITOR_MODAL, RPC_INVALID_PARAMS } from '../../../contract/document-driver.ts';
import { ownEntry } from '../../../contract/json-object.ts';
import { RpcError } from '../../../contract/rpc-error.ts';
import {
  ALIGNMENTS,
  type EditOperation,
  type EditOperationName,
  type EditReceipt,
  editReceiptSchema,
  PARAGRAPH_MEASURES,
  PARAGRAPH_STYLES,
  WORD_EDIT,
} from '../../../contract/word-driver.ts';
import { onOpenDocument, unknownOutcome } from '../hub/office-program.ts';
import { NOTHING_CHANGED } from '../hub/operation-checker.ts';
import { jsonAnswer, refusalAnswer } from '../hub/tool-answer.ts';
import { EDIT_TIMEOUT_MS, type HubContext, type ToolArguments } from '../hub/toolset.ts';
import {
  EDIT_CAPABILITY,
  FIELDS,
  MAX_ADDRESS,
  MAX_EDIT_OPERATIONS,
  MAX_EDIT_TEXT,
  PARAGRAPH_FORMAT_FIELDS,
  planEdit,
  TEXT_FORMAT_FIELDS,
} from './edit-plan.ts';
import { DOCUMENT_ID, WORD } from './open-document.ts';

/** A trace of the edit that Word keeps of its own accord: nothing that the person has set. */
const MARKER_LEFT = 'marker';

/**
 * The Record type demands an entry for each operation name, so a new operation does not compile
 * until it is described here. The text follows the operation's name and fields in the tool's
 * description.
 */
const WHAT_IT_DOES: Readonly<Record<EditOperationName, string>> = {
  replace_text: 'replaces the quote; an empty replacement deletes it',
  insert_paragraph: 'adds one paragraph "before" or "after" the quoted one',
  add_comment: 'puts a comment on the quote',
  format_paragraph: 'changes the look of the whole paragraph',
  format_text: 'changes the look of the quote',
  export_pdf: 'writes a PDF next to the document without saving it',
  rewrite_own: 'replaces pending text of yours',
  revoke_own: 'takes a pending change of yours back',
};

/** Describes `document_edit` as far as the connected editors can do it. */
export function editTool(declared: ReadonlySet<string>): Tool {
  // A look is a group of format fields behind one capability. Where that capability is not
  // declared, the fields are hidden from every operation that has them, so insert_paragraph stays
  // on offer without them.
  const looks = new Map([
    [EDIT_CAPABILITY.format_paragraph, PARAGRAPH_FORMAT_FIELDS],
    [EDIT_CAPABILITY.format_text, TEXT_FORMAT_FIELDS],
  ]);
  const hidden = [...looks].flatMap(([capability, fields]) => (declared.has(capability) ? [] : fields));
  // An operation whose capability is not in `looks` is listed whatever is declared; `editDocument`
  // still checks it against the editor that has the document.
  const offered = operationNames.filter((op) => !looks.has(EDIT_CAPABILITY[op]) || declared.has(EDIT_CAPABILITY[op]));
  const operations = offered.map((op) => {
    const fields = FIELDS[op].filter((field) => !hidden.includes(field));
    return `${op} (${fields.join(', ') || 'no fields'}) ${WHAT_IT_DOES[op]}`;
  });
  const text = { type: 'string', maxLength: MAX_EDIT_TEXT };
  // One flat set of properties serves all the operations, which is why the item schema can require
  // `op` alone. Which fields go with which operation is told by the list in the description.
  const properties = {
    op: { type: 'string', enum: offered },
    paragraph: { type: 'integer', minimum: 0, maximum: MAX_ADDRESS },
    expected: text,
    replacement: text,
    text,
    position: { type: 'string', enum: ['before', 'after'] },
    style: { type: 'string', enum: PARAGRAPH_STYLES },
    alignment: { type: 'string', enum: ALIGNMENTS },
    ...Object.fromEntries(
      Object.entries(PARAGRAPH_MEASURES).map(([name, { unit, min, max }]) => [
        name,
        { type: 'number', minimum: min, maximum: max, description: unit },
      ]),
    ),
    ...Object.fromEntries(TEXT_FORMAT_FIELDS.map((name) => [name, { type: 'boolean' }])),
  };
  // The advice on looks is given while at least one group is on offer: with both hidden, `hidden`
  // is exactly as long as the two lists together.
  return {
    name: 'document_edit',
    description: [
      'Edit a document by one batch, all or nothing: every edit becomes a tracked change by «ИИ-ассистент», in one undo entry named by undoLabel.',
      'A batch holds 1–3 operations built from one fresh document_read, with its readMark; a batch with an older readMark is refused with stale_read.',
      "The add-in applies the operations from the end of the document to the start: don't reorder them or recount addresses.",
      'Each edit names a paragraph by its start address and quotes in expected text that is in it now.',
      `Operations: ${operations.join('; ')}.`,
      ...(hidden.length < PARAGRAPH_FORMAT_FIELDS.length + TEXT_FORMAT_FIELDS.length
        ? ['New text takes the look of the text around it: format only where it should differ.']
        : []),
      'Your own pending text is changed by rewrite_own and revoke_own only, quoting layer own.',
      'The answer is a receipt: look at its status.',
    ].join(' '),
    inputSchema: {
      type: 'object',
      properties: {
        documentId: DOCUMENT_ID,
        readMark: { type: 'string', description: 'readMark of the document_read that the batch is built from.' },
        undoLabel: {
          type: 'string',
          description: "Short name of the change in the person's words, e.g. «добавление реквизитов».",
        },
        operations: {
          type: 'array',
          minItems: 1,
          maxItems: MAX_EDIT_OPERATIONS,
          items: {
            type: 'object',
            properties: Object.fromEntries(Object.entries(properties).filter(([name]) => !hidden.includes(name))),
            required: ['op'],
            additionalProperties: false,
          },
        },
      },
      required: ['documentId', 'readMark', 'undoLabel', 'operations'],
      additionalProperties: false,
    },
  };
}

/**
 * `Object.keys` gives plain strings, hence the cast. The order of `FIELDS` is the order in which
 * the operations are offered. `editTool` reads this when it is called, so it may stand below it.
 */
const operationNames = Object.keys(FIELDS) as EditOperationName[];

const EDIT_LATE =
  'the editor did not answer in time and may still apply the batch. It may be showing a dialog; ask the person to look at it, then read layer revisions before trying again.';

/** Answers `document_edit`. */
export async function editDocument(args: ToolArguments, context: HubContext): Promise<CallToolResult> {
  const { registry, editTimeoutMs = EDIT_TIMEOUT_MS } = context;
  // The plan is made before the document is looked up, so a faulty batch is refused without a turn
  // being taken or the editor being asked.
  const plan = planEdit(args, registry.policy.forbidden);
  if (!plan.ok) return refusalAnswer(plan.forbidden ? 'forbidden_by_product' : 'invalid_arguments', plan.message);
  const { documentId, undoLabel, readMark, operations } = plan;
  return onOpenDocument({ program: WORD, args, context, ifLate: EDIT_LATE }, async ({ key, channel, capabilities }) => {
    // Has to come before `beginEdit`, so that a batch which this editor cannot do takes no turn.
    const beyond = operations.find((one) => capabilitiesFor(one).some((needed) => !capabilities.includes(needed)));
    if (beyond) {
      // Where the operation itself is supported, it is a look in it that is not: the refusal then
      // says "insert_paragraph with a look", which tells the model that the plain paragraph would
      // do.
      const what = capabilities.includes(EDIT_CAPABILITY[beyond.op]) ? `${beyond.op} with a look` : beyond.op;
      return refusalAnswer('not_supported', `the connected editor cannot ${what} yet.`);
    }

    // A batch of nothing but export_pdf takes no turn and so is not refused as stale; one
    // replace_text beside it is enough to need a turn. A null `turn` can thus mean either case,
    // which is why the check below asks `changesIt` too.
    const changesIt = operations.some(({ op }) => op !== 'export_pdf');
    const turn = changesIt ? registry.beginEdit(documentId, readMark) : null;
    if (changesIt && !turn) {
      return refusalAnswer(
        'stale_read',
        'Nothing was changed. The batch was built from a document_read taken before this document was last edited, so its addresses may point elsewhere now. Call document_read again and build the whole batch from that one reading, with its readMark. Every edit of one request goes into one batch unless a refusal says to split it.',
      );
    }
    let reply: unknown;
    try {
      reply = await channel.request(WORD_EDIT, { key, undoLabel, operations }, editTimeoutMs);
    } catch (error) {
      // With these two codes the batch counts as not run, so the turn is given back. Any other
      // error leaves open whether the batch was applied, and the turn stays taken. The error
      // itself goes on to `onOpenDocument` in both cases.
      if (error instanceof RpcError && [RPC_EDITOR_MODAL, RPC_INVALID_PARAMS].includes(error.code)) turn?.unchanged();
      throw error;
    }
    const receipt = editReceiptSchema.safeParse(reply);
    // A receipt of the right shape can still contradict its batch, for example with 3 applied out
    // of 2. The outcome is then told as unknown, and the turn is not given back.
    if (!receipt.success || !isConsistent(receipt.data, operations)) {
      return unknownOutcome(WORD, 'answered the edit in a shape the hub does not understand');
    }
    // After rollback_failed the turn stays taken, because part of the batch may still be in the
    // document.
    if (receipt.data.status === 'rolled_back') turn?.unchanged();
    return editAnswer(documentId, undoLabel, receipt.data);
  });
}

/**
 * An insert_paragraph can bring format fields along, so it may need up to three capabilities; any
 * other operation needs its own alone. `in` asks whether a field is there and not what it holds,
 * so a look set to false counts as well.
 */
function capabilitiesFor(operation: EditOperation): readonly string[] {
  const own = EDIT_CAPABILITY[operation.op];
  if (operation.op !== 'insert_paragraph') return [own];
  const has = (fields: readonly string[]) => fields.some((field) => field in operation);
  return [
    own,
    ...(has(PARAGRAPH_FORMAT_FIELDS) ? [EDIT_CAPABILITY.format_paragraph] : []),
    ...(has(TEXT_FORMAT_FIELDS) ? [EDIT_CAPABILITY.format_text] : []),
  ];
}

/** Whether the receipt can be one for these operations. */
function isConsistent(receipt: EditReceipt, operations: readonly EditOperation[]): boolean {
  // The receipt may leave out `comments` and `exported`; the defaults make that the same as none.
  const { status, applied, revisions, failed, comments = [], exported = null } = receipt;
  if (status === 'applied') {
    // The receipt has to name exactly the add_comment operations, in whatever order: indexes 2 and
    // 0 become "0,2" on both sides, while a missing or doubled one makes the strings differ.
    const commented = operations.filter(({ op }) => op === 'add_comment').map(({ index }) => index);
    const isSameList = String(commented.sort(byNumber)) === String(comments.map(({ index }) => index).sort(byNumber));
    const exports = operations.some(({ op }) => op === 'export_pdf');
    // A PDF has to be reported when one was asked for, and must not be when none was.
    return failed === null && applied === operations.length && isSameList && exports === (exported !== null);
  }
  // Any status but applied needs a failure to go with it. Its index may be null, but a number has
  // to be below the length of the batch: with 2 operations, index 2 is turned down.
  if (!failed || (failed.index !== null && failed.index >= operations.length)) return false;
  if (status === 'rollback_failed') return applied <= operations.length;
  // A batch that was taken back cannot have left anything behind, so a single revision, comment or
  // PDF makes the receipt inconsistent.
  return applied === 0 && revisions.length === 0 && comments.length === 0 && exported === null;
}

const byNumber = (one: number, other: number) => one - other;

function editAnswer(documentId: string, undoLabel: string, receipt: EditReceipt): CallToolResult {
  const { status, unrestored: left } = receipt;
  const unrestored = left?.filter((name) => name !== MARKER_LEFT);
  // An absent list counts as restored, and so does one that holds the marker alone, since
  // filtering leaves it empty. With any other name in the list the warning is added to the answer.
  const settingsRestored = !unrestored?.length;
  const next = nextStep(undoLabel, receipt);
  // The order matters: the filtered `unrestored` comes after the receipt and replaces the list in
  // it, so the model does not hear of the marker.
  const answer = {
    documentId,
    undoLabel,
    ...receipt,
    settingsRestored,
    ...(unrestored && { unrestored }),
    ...(next && { next }),
    ...(!settingsRestored && {
      warning: `Word did not take back some of the person's settings (${unrestored.join(', ')}). Tell the person to check the author name and Track Changes in Word before editing on.`,
    }),
  };
  return jsonAnswer(answer, status !== 'applied');
}

function nextStep(undoLabel: string, { status, failed, exported, undone }: EditReceipt): string | null {
  if (status === 'rolled_back') {
    // The failure's code picks the advice; a code that has no entry in `EDIT_NEXT` leaves just the
    // sentence that nothing was changed.
    const advice = ownEntry(EDIT_NEXT, failed?.code ?? '');
    return advice ? `${NOTHING_CHANGED} ${advice}` : NOTHING_CHANGED;
  }
  if (status === 'rollback_failed') {
    // `undone` tells whether the batch's undo entry was already taken back. If it was, another
    // undo by the person would hit something other than this batch, so the model is told not to
    // ask for one.
    return undone
      ? 'The batch failed; its undo entry was taken back, yet the document does not look as it did before. Read layer revisions and tell the person what is there; do not ask them to undo anything.'
      : `The batch failed and could not be undone, so some of it may be in the document. Tell the person to look at «${undoLabel}» in Word's undo list and undo it, then read the document again.`;
  }
  // An applied batch without a PDF needs no next step, and the null keeps `next` out of the
  // answer.
  if (!exported) return null;
  const { path, pendingRevisions } = exported;
  const markup = `The document has ${pendingRevisions} pending tracked changes, and the PDF shows them as markup with the comments, so nothing unaccepted passes for settled text.`;
  // With 0 pending changes the model gets the path alone; from 1 on it is also told why the PDF
  // shows markup.
  return `Tell the person the PDF is at ${path}.${pendingRevisions > 0 ? ` ${markup}` : ''}`;
}

/**
 * Shared by two codes that call for the same remedy, a fresh reading and a batch built from it.
 */
const QUOTE_NOT_THERE =
  'The quote is not in that paragraph as the approved layer reads it: the document may have changed, the quote includes pending insertions, which the approved layer leaves out, or a paragraph named with an empty quote is not empty. Call document_read again and build the batch from the fresh addresses and quotes.';

/** What the model does after a batch that was taken back, by the editor's code. */
const EDIT_NEXT: Readonly<Record<string, string>> = {
  expected_text_not_found: QUOTE_NOT_THERE,
  document_changed: QUOTE_NOT_THERE,
  ambiguous_text: 'Quote more of the paragraph so that expected occurs in it once.',
  revision_in_the_way:
    "The expected text overlaps a pending tracked change or a comment's mark, maybe one made by an earlier operation of this batch or an earlier batch. Read layers revisions and comments; quote text outside them, or leave the change to the person. Your own pending text is changed with rewrite_own or revoke_own, quoted from layer own; another author's change stays with the person.",
  not_own_edit:
    "The quoted text holds no pending change of yours: it is the person's text, or your change was already accepted. Use replace_text for it, quoted from layer approved.",
  unsupported_paragraph:
    'The editor cannot make this edit in this place: the paragraph holds fields, hidden text or objects, or a new paragraph there would have to be a heading or a title (the message says which). Do not retry the same edit; add the paragraph elsewhere or tell the person what to do there.',
  author_hidden:
    'The document hides authors, so the change could not be signed «ИИ-ассистент». Do not retry; tell the person why, in their words.',
  editor_busy: "Word is busy with another add-in's change. Wait a moment and send the same batch again.",
  not_tracked:
    'Word did not record the change as a tracked change, so it was taken back. Do not send the same batch again; if a look was what Word could not record, send the batch without that look and tell the person.',
  forbidden_by_product:
    'The editor refused an operation the product does not allow the assistant. Send the rest of the batch without it and tell the person that part stays with them.',
  wrong_author: "Word signed the change with the person's name, so it was taken back. Do not retry; tell the person.",
  format_mismatch:
    'Word would not give the written text the font, size or language of the text around it, so it was taken back. Do not retry; tell the person.',
  export_unavailable:
    'The PDF could not be put next to the document: it is not saved in a folder on this computer, or no free name was left there. Tell the person why, in their words.',
  side_change:
    'Word changed something in the document besides the requested text (for example the formatting around it), so the whole edit was taken back and the document is as it was. The person cannot fix this with a setting; do not retry the same edit. Tell the person the edit could not be made in that place.',
  bracket_failed: 'Word could not be prepared for the edit. Do not retry; tell the person.',
  editor_failed:
    'Word failed while editing. Read the document again before deciding what to do. If the message is about the PDF view, do not retry the export; tell the person to leave Reading Mode or show all markup in Word.',
};
