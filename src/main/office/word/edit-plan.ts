/*
 * Turns the raw arguments of a `document_edit` into an ordered list of operations or into one
 * refusal, without touching the document. Checks run from forbidden operations over the fields of
 * the batch to each operation in request order, and the first problem ends the planning, so a
 * batch is accepted whole or not at all. An operation is checked by itself and against the ones
 * that passed before it. What passes is parsed by the shared schema and sorted from the document's
 * end to its start, which keeps the addresses of the reading valid while the batch is applied.
 */
import { isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import {
  ALIGNMENTS,
  type EditOperation,
  type EditOperationName,
  editOperationSchema,
  PARAGRAPH_MEASURES,
  PARAGRAPH_STYLES,
} from '../../../contract/word-driver.ts';
import { cutText } from '../../../shared/cut-text.ts';

export const MAX_EDIT_OPERATIONS = 100;
export const MAX_EDIT_TEXT = 10_000;
export const MAX_ADDRESS = 2_147_483_647;
const UNDO_PREFIX = 'ИИ: ';
/**
 * Counts the prefix too: `ИИ: ` takes 4 of the 64, which leaves 60 for the label.
 */
const MAX_UNDO_NAME = 64;

/**
 * The names come from the same table that `problemOfParagraphLook` checks values against, so a
 * measure added there is accepted, checked and named in refusals here.
 */
export const PARAGRAPH_FORMAT_FIELDS = ['style', 'alignment', ...Object.keys(PARAGRAPH_MEASURES)];
export const TEXT_FORMAT_FIELDS = ['bold', 'italic', 'underline'];

/** What each operation takes besides `op`. */
export const FIELDS: Readonly<Record<EditOperationName, readonly string[]>> = {
  replace_text: ['paragraph', 'expected', 'replacement'],
  insert_paragraph: ['paragraph', 'expected', 'position', 'text', ...PARAGRAPH_FORMAT_FIELDS, ...TEXT_FORMAT_FIELDS],
  add_comment: ['paragraph', 'expected', 'text'],
  format_paragraph: ['paragraph', 'expected', ...PARAGRAPH_FORMAT_FIELDS],
  format_text: ['paragraph', 'expected', ...TEXT_FORMAT_FIELDS],
  export_pdf: [],
  rewrite_own: ['paragraph', 'expected', 'replacement'],
  revoke_own: ['paragraph', 'expected'],
};

/** What a driver declares to do it. */
export const EDIT_CAPABILITY: Readonly<Record<EditOperationName, string>> = {
  replace_text: 'edit.replace_text',
  insert_paragraph: 'edit.insert_paragraph',
  add_comment: 'edit.add_comment',
  format_paragraph: 'edit.format_paragraph',
  format_text: 'edit.format_text',
  export_pdf: 'export.pdf',
  rewrite_own: 'edit.rewrite_own',
  revoke_own: 'edit.revoke_own',
};

/** Operations on text, as the refusals tell of them: two of these can be in each other's way. */
const REWORKS: Readonly<Record<string, string>> = {
  rewrite_own: 'rewrites your own text',
  revoke_own: 'revokes your own text',
  replace_text: 'replaces text',
};

/**
 * `forbidden` is true only when the batch held an operation from the caller's forbidden list; the
 * other refusals concern the arguments.
 */
export type EditPlan =
  | { readonly ok: false; readonly forbidden: boolean; readonly message: string }
  | {
      readonly ok: true;
      readonly documentId: string;
      readonly undoLabel: string;
      readonly readMark: string;
      /** In the order in which they are applied. */
      readonly operations: readonly EditOperation[];
    };

/** An operation of the request that has passed the checks. */
interface Passed {
  /**
   * Place in the request, by which a later operation's refusal points at this one.
   */
  readonly index: number;
  readonly op: EditOperationName;
  readonly paragraph?: unknown;
  readonly expected?: unknown;
  readonly position?: unknown;
}

/** Checks the arguments of a `document_edit` before Word is touched. */
export function planEdit(args: JsonObject, forbidden: readonly string[]): EditPlan {
  const { documentId, undoLabel, readMark, operations } = args;
  const refused = (message: string): EditPlan => ({ ok: false, forbidden: false, message });

  // Anything but a list counts as an empty one: the search for forbidden operations finds nothing
  // in it, and the length check further down refuses it.
  const listed: readonly unknown[] = Array.isArray(operations) ? operations : [];
  const taboo = listed.findIndex(
    (operation) => isJsonObject(operation) && forbidden.some((name) => name === operation.op),
  );
  if (taboo >= 0) {
    const at = `operations[${taboo}].op ${(listed[taboo] as JsonObject).op}`;
    return {
      ok: false,
      forbidden: true,
      message: `${at} is not something the assistant does: the document's file, printing and every decision on tracked changes stay with the person, because tracked changes are how they see the assistant's edits. Nothing was changed. Send the rest of the batch without it and tell the person that part is theirs.`,
    };
  }
  if (typeof documentId !== 'string' || documentId === '') return refused('documentId is required.');
  const unknown = Object.keys(args).find(
    (field) => !['documentId', 'undoLabel', 'readMark', 'operations'].includes(field),
  );
  if (unknown !== undefined) return refused(`${unknown} is not a field of document_edit.`);
  if (!isUndoLabel(undoLabel)) {
    return refused("undoLabel is required: a short name of the change for Word's undo list.");
  }
  // Only its presence is checked here; whether the mark is still current isn't decided in this
  // function.
  if (typeof readMark !== 'string' || readMark === '') {
    return refused('readMark is required: the readMark of the document_read the batch was built from.');
  }
  if (listed.length < 1 || listed.length > MAX_EDIT_OPERATIONS) {
    return refused(`operations is a list of 1 to ${MAX_EDIT_OPERATIONS} edits.`);
  }

  // The two lists grow together: `passed` holds the fields as sent, for comparison with later
  // operations, and `planned` the parsed ones for the result. An operation joins them only after
  // `problemOf`, so it is never compared with itself.
  const passed: Passed[] = [];
  const planned: EditOperation[] = [];
  for (const [index, operation] of listed.entries()) {
    const at = `operations[${index}]`;
    if (!isJsonObject(operation)) return refused(`${at} is an object.`);
    const { op } = operation;
    if (!isOperationName(op)) return refused(`${at}.op is one of ${Object.keys(FIELDS).join(', ')}.`);
    const problem = problemOf(op, operation, passed);
    if (problem !== null) return refused(at + problem);
    passed.push({ ...operation, op, index });
    // `parse` throws on a mismatch instead of giving a refusal, so the checks above have to be at
    // least as strict as the schema.
    planned.push(editOperationSchema.parse({ ...operation, index }));
  }
  return { ok: true, documentId, undoLabel: undoName(undoLabel), readMark, operations: planned.sort(byApplication) };
}

/**
 * Only the table's own keys count; with `in`, an inherited name such as `toString` would pass.
 */
const isOperationName = (op: unknown): op is EditOperationName => typeof op === 'string' && Object.hasOwn(FIELDS, op);
const isFormat = (op: EditOperationName) => op === 'format_paragraph' || op === 'format_text';
const isOwn = (op: EditOperationName) => op === 'rewrite_own' || op === 'revoke_own';

/** What is wrong with an operation, to be read behind its place in the request; null when it can be applied. */
function problemOf(op: EditOperationName, operation: JsonObject, earlier: readonly Passed[]): string | null {
  // A problem is glued straight onto `operations[2]` or the like, so its text starts with a dot
  // and a field name, or with a space and a verb. Stray fields are looked for first, then the
  // address and the quote, then clashes within the paragraph, then what is particular to the
  // operation.
  const fields = FIELDS[op];
  const stray = Object.keys(operation).find((field) => field !== 'op' && !fields.includes(field));
  if (stray !== undefined) {
    return `.${stray} is not a field of ${op}.${fields.length > 0 ? ` ${op} takes ${fields.join(', ')}.` : ''}`;
  }
  // An export has no paragraph, so it must leave before the address is checked.
  if (op === 'export_pdf') {
    return earlier.some((other) => other.op === op) ? ' exports the document a second time.' : null;
  }
  const { paragraph, expected } = operation;
  if (!isAddress(paragraph)) return '.paragraph is the start address of a paragraph from document_read.';
  if (!isEditText(expected) || (expected === '' && (op === 'add_comment' || op === 'rewrite_own'))) {
    return `.expected is the exact text now in that paragraph, at most ${MAX_EDIT_TEXT} characters without paragraph marks; empty only for an empty paragraph (for revoke_own, one read empty in layer own), and a comment and rewrite_own need text to be on.`;
  }
  // Only earlier operations are compared. The clash rules below hold in both directions, so each
  // pair is judged once, when its later half is checked, whichever came first.
  const beside = earlier.filter((other) => other.paragraph === paragraph);
  const reworked = isFormat(op) && beside.find((other) => isOwn(other.op));
  const formatted = isOwn(op) && beside.find((other) => isFormat(other.op));
  const order = 'send the rework first and format in a second batch built from a fresh reading of layer own.';
  if (reworked) {
    return ` formats a paragraph where operations[${reworked.index}] reworks your own text; ${order}`;
  }
  if (formatted) {
    return ` reworks your own text in a paragraph where operations[${formatted.index}] formats it; ${order}`;
  }
  // Inserts leave before the quotes are compared, so several can stand at one paragraph and quote
  // the same text.
  if (op === 'insert_paragraph') return problemOfInsert(operation, beside);
  if (op === 'format_paragraph') {
    return (
      problemOfParagraphLook(operation) ??
      missingLook(operation, PARAGRAPH_FORMAT_FIELDS) ??
      (beside.some((other) => other.op === op)
        ? ' formats the same paragraph a second time; put everything for that paragraph into one format_paragraph.'
        : null)
    );
  }
  return problemOfQuote(op, expected, beside) ?? problemOfNewText(op, operation);
}

function problemOfInsert(operation: JsonObject, beside: readonly Passed[]): string | null {
  const { position, text } = operation;
  if (position !== 'before' && position !== 'after') return '.position is before or after.';
  // Repeated inserts `after` are allowed, because `byApplication` runs them in reverse and they
  // end up in request order.
  if (position === 'before' && beside.some((other) => other.op === 'insert_paragraph' && other.position === position)) {
    return ' inserts a second paragraph before the same paragraph; insert the new paragraphs after the paragraph before it instead, in the order they should read.';
  }
  if (!isEditText(text) || !hasVisible(text)) {
    return `.text is one new paragraph's plain text, at most ${MAX_EDIT_TEXT} characters; for several paragraphs send one insert_paragraph each.`;
  }
  return problemOfParagraphLook(operation) ?? problemOfTextLook(operation);
}

/** Two changes of one text: none could say what the text is that the other leaves. */
function problemOfQuote(op: EditOperationName, expected: string, beside: readonly Passed[]): string | null {
  // Finds a replacement beside a rewrite or revoke, in either order. Two operations on own text
  // don't clash here but still go through the overlap check.
  const clashing = beside.find((other) =>
    isOwn(op) ? other.op === 'replace_text' : op === 'replace_text' && isOwn(other.op),
  );
  if (clashing) {
    return ` ${REWORKS[op]} in the same paragraph where operations[${clashing.index}] ${REWORKS[clashing.op]}; a revoke next to a fresh replacement would take it back. Send them in separate batches, building the second from a fresh reading.`;
  }
  const overlaps = beside.some(({ op: other, expected: quote }) => {
    if (other === 'insert_paragraph' || other === 'format_paragraph' || typeof quote !== 'string') return false;
    // Quotes overlap when one contains the other: `срок` lies within `срок оплаты`. An empty quote
    // is contained in every text, so it overlaps with any.
    if (!quote.includes(expected) && !expected.includes(quote)) return false;
    // Overlap is excused only where exactly one of the two formats text and the other is a
    // comment, or both quote an empty paragraph. So bold and a comment may share `срок`, while two
    // comments or two formats on it may not.
    const isOneFormat = (op === 'format_text') !== (other === 'format_text');
    return !(isOneFormat && (op === 'add_comment' || other === 'add_comment' || (quote === '' && expected === '')));
  });
  return overlaps
    ? ' quotes text that overlaps an earlier replacement, comment or formatted text in the same paragraph; quote text that does not overlap, or merge two replacements into one.'
    : null;
}

function problemOfNewText(op: EditOperationName, operation: JsonObject): string | null {
  const { expected, replacement, text } = operation;
  if (op === 'format_text') return problemOfTextLook(operation) ?? missingLook(operation, TEXT_FORMAT_FIELDS);
  if (op === 'add_comment') {
    return isEditText(text) && hasVisible(text)
      ? null
      : `.text is the comment's plain text on one line, at most ${MAX_EDIT_TEXT} characters.`;
  }
  if (op === 'revoke_own') return null;
  // An empty replacement is refused for `rewrite_own` alone. For `replace_text` it deletes the
  // quoted text, and an empty quote with an empty replacement is caught by the comparison at the
  // end.
  if (op === 'rewrite_own' && replacement === '') {
    return '.replacement is the new text; to take your own text back without new text use revoke_own.';
  }
  if (!isEditText(replacement)) {
    return `.replacement is plain text inside one paragraph, at most ${MAX_EDIT_TEXT} characters.`;
  }
  return replacement === expected ? '.replacement is the same as expected; leave that text alone.' : null;
}

function problemOfParagraphLook(operation: JsonObject): string | null {
  for (const [name, values] of Object.entries({ style: PARAGRAPH_STYLES, alignment: ALIGNMENTS })) {
    // A field left out is fine, but one that is present must hold a listed value: null is refused,
    // not taken as unset.
    if (name in operation && !values.some((value) => value === operation[name])) {
      return `.${name} is one of ${values.join(', ')}.`;
    }
  }
  for (const [name, { unit, min, max }] of Object.entries(PARAGRAPH_MEASURES)) {
    const value = operation[name];
    if (name in operation && !(typeof value === 'number' && value >= min && value <= max)) {
      return `.${name} is ${unit} from ${min} to ${max}.`;
    }
  }
  return null;
}

function problemOfTextLook(operation: JsonObject): string | null {
  const wrong = TEXT_FORMAT_FIELDS.find((name) => name in operation && typeof operation[name] !== 'boolean');
  return wrong === undefined ? null : `.${wrong} is true or false.`;
}

/**
 * Being named is enough, whatever the value: `bold: false` is a change too. Inserts don't come
 * through here, as they may go without a look.
 */
const missingLook = (operation: JsonObject, fields: readonly string[]) =>
  fields.some((name) => name in operation) ? null : ` changes nothing: name at least one of ${fields.join(', ')}.`;

const isAddress = (value: unknown): value is number =>
  Number.isInteger(value) && Number(value) >= 0 && Number(value) <= MAX_ADDRESS;

/** A tab, a line break inside the paragraph, a hyphen that doesn't break and one that only shows at a line's end. */
const TEXT_CONTROLS = new Set([9, 11, 30, 31].map((code) => String.fromCharCode(code)));
/**
 * Line feeds and carriage returns are control characters outside the set, so a text that holds one
 * is refused instead of splitting the paragraph.
 */
const hasStructure = (text: string) => (text.match(/\p{Cc}/gu) ?? []).some((control) => !TEXT_CONTROLS.has(control));
const hasVisible = (text: string) => /[\p{L}\p{N}\p{P}\p{S}]/u.test(text);
const isEditText = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= MAX_EDIT_TEXT && !hasStructure(value);

/**
 * Line ends and tabs are allowed in a label, since `undoName` turns them into spaces; other
 * control characters are not. A label of only `ИИ: ` and blanks comes back as `ИИ:`, leaves
 * nothing behind the prefix and is refused.
 */
const isUndoLabel = (label: unknown): label is string =>
  typeof label === 'string' &&
  !hasStructure(label.replace(/\s/g, ' ')) &&
  hasVisible(undoName(label).slice(UNDO_PREFIX.length));

/** How the change is called in Word's undo list. */
function undoName(label: string): string {
  // Blanks are folded and trimmed first, so that a prefix already there stands at the very start
  // and isn't doubled.
  const name = label
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/^ИИ:\s*/, '');
  return cutText(UNDO_PREFIX + name, MAX_UNDO_NAME).trimEnd();
}

/** From the document's end to its start, so that no change moves the address of a later one. */
function byApplication(one: EditOperation, other: EditOperation): number {
  // Addresses start at 0, so -1 puts an export behind every edit.
  const address = (operation: EditOperation) => (operation.op === 'export_pdf' ? -1 : operation.paragraph);
  const byPlace = address(other) - address(one) || rank(one) - rank(other);
  if (byPlace !== 0) return byPlace;
  // Each goes right behind the paragraph, before those that came there earlier.
  return rank(one) === INSERT_AFTER ? other.index - one.index : one.index - other.index;
}

const INSERT_AFTER = 1;
/**
 * Order within one paragraph, lowest first. An insert before the paragraph moves its start
 * address, so it waits until the replacements, comments, inserts after it, reworks and formats
 * there are done. The export has the highest rank, in line with its address of -1.
 */
function rank(operation: EditOperation): number {
  switch (operation.op) {
    case 'replace_text':
    case 'add_comment':
      return 0;
    case 'insert_paragraph':
      return operation.position === 'after' ? INSERT_AFTER : 4;
    case 'rewrite_own':
    case 'revoke_own':
      return 2;
    case 'format_paragraph':
    case 'format_text':
      return 3;
    case 'export_pdf':
      return 5;
  }
}
