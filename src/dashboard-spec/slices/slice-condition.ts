/*
 * Parses the text of a condition into an expression tree. tokenize cuts the source into numbers,
 * strings, words and operators, and parseTokens builds the tree by recursive descent. Either step
 * throws on the first problem, and parseCondition turns that into an error result, so callers get
 * a value in both cases. exprRefs then lists the slice references in a tree, for example to look
 * up their values; nothing is evaluated here.
 */
import { cutText } from '../../shared/cut-text.ts';
import { messageOf } from '../../shared/message-of.ts';
import { NAME_HINT, parseSliceRef, SLICE_REF, type SliceRef } from './slice-references.ts';

// The language in which an insight says when it holds: «sales.total > 10 and not (sales.total[0] = 'нет')».

type BinaryOperator = 'or' | 'and' | '=' | '!=' | '<' | '<=' | '>' | '>=' | '+' | '-' | '*' | '/';

/**
 * The tree keeps no brackets: they show only in how the nodes are nested.
 */
export type SliceExpression =
  | { readonly k: 'num'; readonly v: number }
  | { readonly k: 'str'; readonly v: string }
  | { readonly k: 'ref'; readonly ref: SliceRef }
  | { readonly k: 'neg' | 'not'; readonly e: SliceExpression }
  | { readonly k: 'bin'; readonly op: BinaryOperator; readonly l: SliceExpression; readonly r: SliceExpression };

/**
 * Strings have a type of their own, so a quoted 'and' can't be taken for the operator.
 */
type Token = { readonly t: 'num'; readonly v: number } | { readonly t: 'str' | 'word' | 'op'; readonly v: string };

type ParsedCondition =
  { readonly ok: true; readonly expr: SliceExpression } | { readonly ok: false; readonly error: string };

export function parseCondition(source: string): ParsedCondition {
  // The helpers below report by throwing, and this is the one place that catches. Too deep nesting
  // raises a RangeError, which ends up here as well.
  try {
    return { ok: true, expr: parseTokens(tokenize(source)) };
  } catch (error) {
    return { ok: false, error: `condition ${JSON.stringify(source)}: ${messageOf(error)}` };
  }
}

/** What a condition compares, from left to right. */
export function exprRefs(expr: SliceExpression): readonly SliceRef[] {
  const refs: SliceRef[] = [];
  // An explicit stack instead of recursion, because a long chain such as a + b + c nests one level
  // per operator.
  const rest = [expr];
  // The right side is pushed before the left, so the left is popped first and references come out
  // in reading order. Numbers and strings have nothing below them and just drop out.
  for (let node = rest.pop(); node; node = rest.pop()) {
    if (node.k === 'ref') refs.push(node.ref);
    else if (node.k === 'bin') rest.push(node.r, node.l);
    else if ('e' in node) rest.push(node.e);
  }
  return refs;
}

/**
 * Sticky, so a match must begin exactly at lastIndex and no character is skipped unnoticed.
 * Two-character operators stand before single ones, else «<=» would be read as «<» and «=».
 * Numbers have no sign: in «a-1» the minus is an operator.
 */
const TOKEN = new RegExp(
  [
    '(?<num>\\d+(?:\\.\\d+)?)',
    '"(?<double>(?:[^"\\\\]|\\\\.)*)"',
    "'(?<single>(?:[^'\\\\]|\\\\.)*)'",
    `(?<word>${SLICE_REF})`,
    '(?<op>[<>!=]=|[<>=+\\-*/()])',
  ].join('|'),
  'sy',
);
const SHOWN_CHARS = 10;

function tokenize(source: string): readonly Token[] {
  const tokens: Token[] = [];
  // With trailing whitespace cut off, there is always a character left to find while at < end, so
  // the search below can't return -1.
  const end = source.trimEnd().length;
  let at = 0;
  while (at < end) {
    const start = at + source.slice(at).search(/\S/);
    TOKEN.lastIndex = start;
    const match = TOKEN.exec(source);
    if (!match) {
      throw new Error(`unexpected character at ${at}: "${cutText(source.slice(start), SHOWN_CHARS)}"${NAME_HINT}`);
    }
    tokens.push(tokenOf(match.groups ?? {}));
    // A sticky match leaves lastIndex just behind the token, which is where the next one is looked
    // for.
    at = TOKEN.lastIndex;
  }
  return tokens;
}

/**
 * Exactly one of the named groups is set. They are compared with undefined because an empty pair
 * of quotes matches with an empty text.
 */
function tokenOf({ num, double, single, word, op }: Readonly<Record<string, string | undefined>>): Token {
  if (num !== undefined) return { t: 'num', v: Number(num) };
  if (word !== undefined) return { t: 'word', v: word };
  // Both spellings of equality become one here, so the parser and its messages know just «=».
  if (op !== undefined) return { t: 'op', v: op === '==' ? '=' : op };
  // A backslash is dropped and the character after it kept, whatever it is: \" gives a quote and
  // \\ one backslash.
  return { t: 'str', v: (double ?? single ?? '').replaceAll(/\\(.)/gs, '$1') };
}

const COMPARISONS = ['=', '!=', '<', '<=', '>', '>='] as const;
const WORDS: readonly string[] = ['or', 'and', 'not'];

/** One function for each level of binding, the loosest first. */
function parseTokens(tokens: readonly Token[]): SliceExpression {
  // Index of the first token not yet used, shared by all the functions below. It only moves
  // forward.
  let next = 0;

  // Consumes the next token if it is one of those wanted, and otherwise leaves it for another
  // level to try. Words are compared in lower case, so AND works like and; numbers and strings
  // never match.
  function taken<Wanted extends string>(...wanted: readonly Wanted[]): Wanted | undefined {
    const token = tokens[next];
    const written = token?.t === 'op' ? token.v : token?.t === 'word' ? token.v.toLowerCase() : null;
    const found = wanted.find((operator) => operator === written);
    if (found !== undefined) next += 1;
    return found;
  }
  function leftToRight(operand: () => SliceExpression, ...operators: readonly BinaryOperator[]): SliceExpression {
    let l = operand();
    // Each round wraps what was read so far, so «a - b - c» becomes (a - b) - c. The loop also
    // keeps long chains from deepening the call stack.
    for (let op = taken(...operators); op; op = taken(...operators)) l = { k: 'bin', op, l, r: operand() };
    return l;
  }

  const either = (): SliceExpression => leftToRight(both, 'or');
  const both = () => leftToRight(negated, 'and');
  // Binds looser than a comparison: «not a = b» negates the whole of a = b.
  const negated = (): SliceExpression => (taken('not') ? { k: 'not', e: negated() } : compared());
  const compared = (): SliceExpression => {
    const l = sum();
    // Takes one comparison at most. In «a < b < c» the second «<» is left over and refused at the
    // end.
    const op = taken(...COMPARISONS);
    return op ? { k: 'bin', op, l, r: sum() } : l;
  };
  const sum = () => leftToRight(product, '+', '-');
  const product = () => leftToRight(signed, '*', '/');
  // A minus binds tighter than a product, so «-a * 2» is (-a) * 2, and it may be repeated, as in
  // «--3».
  const signed = (): SliceExpression => (taken('-') ? { k: 'neg', e: signed() } : operand());
  const operand = (): SliceExpression => {
    if (taken('(')) {
      // Brackets start again at the loosest level, so a whole condition fits inside them.
      const inner = either();
      if (!taken(')')) throw new Error('missing ")"');
      return inner;
    }
    const token = tokens[next];
    if (!token) throw new Error('unexpected end of condition');
    next += 1;
    if (token.t === 'num') return { k: 'num', v: token.v };
    if (token.t === 'str') return { k: 'str', v: token.v };
    // Reserved words are no slice names, so a misplaced «and» is reported instead of being read as
    // a reference.
    const ref = token.t === 'word' && !WORDS.includes(token.v.toLowerCase()) ? parseSliceRef(token.v) : null;
    if (!ref) throw unexpected(token);
    return { k: 'ref', ref };
  };

  const whole = either();
  // A valid beginning is not enough: anything behind it, as in «a b», makes the whole condition
  // invalid.
  const left = tokens[next];
  if (left) throw unexpected(left);
  return whole;
}

const unexpected = ({ v }: Token) => new Error(`unexpected "${v}"`);
