import type { XmlElement } from '../files/xml-tree.ts';
import { type CellPlace, cellName } from './addresses.ts';
import { withoutPrefix } from './newer-functions.ts';

const words = (text: string) => new Set(text.split(/\s+/));

const TOKEN = new RegExp(
  [
    /"(?:[^"]|"")*"|'(?:[^']|'')+'!?|\{[^}]*\}/u,
    /(?:[\p{L}_\\][\p{L}\p{N}_.\\]*)?\(/u,
    /(?<range>(?:\$?[A-Z]{1,3}\$?\d{1,7}:\$?[A-Z]{1,3}\$?\d{1,7}|\$?[A-Z]{1,3}:\$?[A-Z]{1,3}|\$?\d+:\$?\d+)(?![\p{L}\p{N}_.(]))/u,
    /[\p{L}\p{N}_\\$.]+!?|[\s\S]/u,
  ]
    .map(({ source }) => source)
    .join('|'),
  'giu',
);
const OPERATOR = /^[-+*/^&=<>]$/;

/** They count with each value of their ranges, also where a formula of one cell counts with one value of a range. */
const FOR_EACH = words('SUMPRODUCT LOOKUP MMULT');
/** They take one value, and the calculation doesn't give them several one after another. */
const OF_ONE = words(
  `CEILING CHAR CODE CONCATENATE DATE DATEVALUE EXACT FIND FLOOR HOUR IFNA ISBLANK ISERR ISERROR ISEVEN ISLOGICAL ISNA ISNONTEXT
  ISNUMBER ISODD ISTEXT LEN MINUTE MOD N NOT POWER PROPER REPLACE REPT ROUND ROUNDDOWN ROUNDUP SEARCH SECOND SUBSTITUTE TIME TRIM
  TRUNC VALUE`,
);
/** The places of single values among ranges. */
const ONE_AMONG: Readonly<Record<string, (place: number) => boolean>> = {
  ...{ COUNTIF: (place) => place === 1, SUMIF: (place) => place === 1, AVERAGEIF: (place) => place === 1 },
  ...{ LARGE: (place) => place === 1, SMALL: (place) => place === 1, RANK: (place) => place === 0 },
  ...{ MATCH: (place) => place === 0, XMATCH: (place) => place === 0, XLOOKUP: (place) => place === 0 },
  ...{ VLOOKUP: (place) => place !== 1, HLOOKUP: (place) => place !== 1, COUNTIFS: (place) => place % 2 === 1 },
  ...{ SUMIFS: isCriterion, AVERAGEIFS: isCriterion, MAXIFS: isCriterion, MINIFS: isCriterion },
};
/** They give as many values as they get. */
const GIVES_EACH = words(
  'ABS DAY EXP IF IFERROR INT LEFT LN LOG LOG10 LOWER MID MONTH RIGHT SIGN SQRT TEXT UPPER WEEKDAY YEAR',
);
/** A formula with one of them is always an array formula. */
const DYNAMIC =
  /(?:^|[^\p{L}\p{N}_])(?:BYCOL|BYROW|CHOOSECOLS|CHOOSEROWS|DROP|EXPAND|FILTER|HSTACK|LET|MAKEARRAY|MAP|RANDARRAY|REDUCE|SCAN|SEQUENCE|SORT|SORTBY|TAKE|TEXTSPLIT|TOCOL|TOROW|UNIQUE|VSTACK|WRAPCOLS|WRAPROWS)\(/iu;

function isCriterion(place: number): boolean {
  return place > 0 && place % 2 === 0;
}

export const isDynamic = (formula: string) =>
  DYNAMIC.test(formula.replace(/"[^"]*"/g, '').replace(/_xl(?:fn|ws)\./gi, ''));

/** A name of LET, as the calculation reads it: it can stand for several values. */
const DECLARED = /^l_\d+$/;

/** What these say of several values together: the calculation gives them ranges only. */
function ofWhole(name: string, texts: readonly string[]): string | null {
  const list = texts.at(-1) ?? '';
  if (ONE_AREA.test(list) && !DECLARED.test(list)) return null;
  if (name === 'ROWS') return `SUM(BYROW(${list},LAMBDA(each_0,1)))`;
  if (name === 'COLUMNS') return `SUM(BYCOL(${list},LAMBDA(each_0,1)))`;
  if (name === 'CONCAT' && texts.length === 1) return `REDUCE("",${list},LAMBDA(all_0,each_0,all_0&each_0))`;
  if (name !== 'TEXTJOIN' || texts.length !== 3 || !/^\s*(?:TRUE|1)\s*$/i.test(texts[1]!)) return null;
  const joined = `IF(each_0="",all_0,IF(all_0="",each_0,all_0&${texts[0]}&each_0))`;
  return `REDUCE("",${list},LAMBDA(all_0,each_0,${joined}))`;
}

/** What two ranges share, which the calculation doesn't know. */
const SHARED = /[\d)]\s+\$?[A-Z]{1,3}\$?\d/i;
const ONE_AREA = /^(?:'[^']+'!|[\p{L}\p{N}_.]+!)?[$\w:]+$/u;
/** Going through a million cells one by one takes most of a second. */
const WHOLE_COLUMNS = /(?:^|[^\p{L}\p{N}_])\$?[A-Z]{1,3}:\$?[A-Z]{1,3}(?![\p{L}\p{N}_.(])/iu;
const UNKNOWN = '#N/IMPL!';
/** They leave truths out, such as those of an IF without a third value. The calculation takes them for zeros. */
const WITHOUT_TRUTHS = words(
  'AVERAGE COUNT LARGE MAX MEDIAN MIN MODE PERCENTILE PERCENTILE.INC PERCENTILE.EXC QUARTILE SMALL STDEV STDEV.P STDEV.S VAR VAR.S',
);

/** Marks a formula as one that counts with each value: Excel would take one of each range otherwise. */
export function markArrayFormula(cell: XmlElement, place: CellPlace, formula: string): void {
  const { countsEach, isArray } = spread(formula, true);
  // One that gives several values finds its area when it is calculated.
  if (countsEach && !isArray) cell.child('f')?.set('t', 'array').set('ref', cellName(place));
}

interface Part {
  readonly text: string;
  /** The same with texts in place of truths. */
  readonly withoutTruths?: string;
  /** Whether it stands for several values. */
  readonly isArray: boolean;
}

interface Spread extends Part {
  /** Whether it counts with each value of a range, which a formula does only as an array formula. */
  readonly countsEach: boolean;
}

/**
 * Writes a formula so that the calculation does what Excel does with ranges in place of single values.
 * @param isOfOneCell It has had one result before: of a range that it counts with it takes the value of its own row or column.
 */
export function spread(formula: string, isArrayFormula: boolean, isOfOneCell = false): Spread {
  if (SHARED.test(formula.replace(/"[^"]*"|'[^']*'/g, ''))) return { text: UNKNOWN, isArray: false, countsEach: false };
  const tokens = [...formula.matchAll(TOKEN)];
  let next = 0;
  let lifted = 0;
  let countsEach = false;
  let isUnknown = false;

  function list(countsRanges: boolean, isForced: boolean, takesOwn: (place: number) => boolean): Part[] {
    const parts: Part[] = [];
    const empty = { text: '', isArray: false, hasOperator: false, withoutTruths: '' };
    let part = { ...empty };
    const end = () => {
      countsEach ||= part.isArray && part.hasOperator && !isForced;
      parts.push(part);
      part = { ...empty };
    };
    while (next < tokens.length) {
      const { 0: token, groups } = tokens[next++]!;
      if (token === ')') break;
      if (token === ',') end();
      else if (token.endsWith('(') && !token.startsWith('"')) {
        const {
          text,
          isArray,
          withoutTruths = text,
        } = call(withoutPrefix(token.slice(0, -1)), countsRanges, isForced, takesOwn(parts.length));
        part.withoutTruths = part.text === '' ? withoutTruths : '';
        part.text += text;
        part.isArray ||= isArray;
      } else {
        part.withoutTruths = '';
        const sheet =
          groups?.range && takesOwn(parts.length)
            ? (/(?:'(?:[^']|'')+'|[\p{L}\p{N}_.]+)!$/u.exec(part.text)?.[0] ?? '')
            : null;
        part.text =
          sheet === null ? part.text + token : `${part.text.slice(0, -sheet.length || undefined)}@${sheet}${token}`;
        part.isArray ||= token.startsWith('{') || (groups?.range !== undefined && countsRanges);
        part.hasOperator ||= OPERATOR.test(token);
      }
    }
    end();
    return parts;
  }

  function call(written: string, countsRanges: boolean, isForced: boolean, takesOwn: boolean): Part {
    const name = written.toUpperCase();
    const isForEach = FOR_EACH.has(name);
    const isOne = (place: number) =>
      name === '' || OF_ONE.has(name) || GIVES_EACH.has(name) || ONE_AMONG[name]?.(place) === true;
    const parts = list(countsRanges || isForEach, isForced || isForEach, takesOwn && !isForEach ? isOne : () => false);
    const of = (given: readonly string[]) => `${written}(${given.join(',')})`;
    const texts = parts.map(({ text, withoutTruths }) => (WITHOUT_TRUTHS.has(name) && withoutTruths) || text);
    const isAnyArray = parts.some(({ isArray }) => isArray);
    const isList = parts.at(-1)?.isArray === true || isDynamic(texts.at(-1) ?? '');
    const whole = isList || DECLARED.test(texts.at(-1) ?? '') ? ofWhole(name, texts) : null;
    if (whole !== null) return { text: whole, isArray: false };
    if (!isAnyArray || name === '') return { text: of(texts), isArray: isAnyArray };
    const [area = ''] = texts;
    if (name === 'ROW') return { text: `SEQUENCE(ROWS(${area}),1,ROW(${area}))`, isArray: true };
    if (name === 'COLUMN') return { text: `SEQUENCE(1,COLUMNS(${area}),COLUMN(${area}))`, isArray: true };

    // The calculation takes the first place for all.
    isUnknown ||= name === 'OFFSET' && parts.slice(1).some(({ isArray }) => isArray);
    if (name === 'COUNT' && texts.length === 1 && !ONE_AREA.test(area)) {
      return { text: `SUM(1*MAP(${area},LAMBDA(each_0,ISNUMBER(each_0))))`, isArray: false };
    }

    const several = parts.flatMap(({ text, isArray }, place) => {
      if (!isArray || GIVES_EACH.has(name) || !isOne(place)) return [];
      lifted += 1;
      return [{ text, place, name: `each_${lifted}` }];
    });
    if (several.length === 0) {
      countsEach ||= GIVES_EACH.has(name) && !isForced;
      const withoutTruths = name === 'IF' && texts.length === 2 ? of([...texts, '""']) : of(texts);
      return { text: of(texts), isArray: GIVES_EACH.has(name), withoutTruths };
    }
    countsEach ||= !isForced;
    isUnknown ||= several.some(({ text }) => WHOLE_COLUMNS.test(text));
    const one = of(texts.map((text, place) => several.find((each) => each.place === place)?.name ?? text));
    const names = several.map((each) => each.name).join(',');
    return { text: `MAP(${several.map(({ text }) => text).join(',')},LAMBDA(${names},${one}))`, isArray: true };
  }

  const whole = list(isArrayFormula, false, () => isOfOneCell && !isArrayFormula);
  const text = isUnknown ? UNKNOWN : whole.map((part) => part.text).join(',');
  return { text, isArray: whole.some(({ isArray }) => isArray), countsEach };
}
