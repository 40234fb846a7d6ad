/*
 * Translates formulas between the way people enter them and the way the file holds them, where
 * newer functions carry prefixes such as `_xlfn.`. `writtenFormula` adds the prefixes, also to the
 * names that LET and LAMBDA declare, which `declaredNames` finds together with their reach.
 * `shownFormula` takes them off again. Both work through `rewrite`, so texts and quoted sheet
 * names stay untouched.
 */
import { rewrite } from './formulas.ts';

/** Functions that came after the file format: Excel finds them by their prefix only. */
const NEWER = new Set(
  `ACOT ACOTH AGGREGATE ARABIC ARRAYTOTEXT BASE BETA.DIST BETA.INV BINOM.DIST BINOM.DIST.RANGE BINOM.INV BITAND BITLSHIFT
  BITOR BITRSHIFT BITXOR BYCOL BYROW CEILING.MATH CEILING.PRECISE CHISQ.DIST CHISQ.DIST.RT CHISQ.INV CHISQ.INV.RT CHISQ.TEST
  CHOOSECOLS CHOOSEROWS COMBINA CONCAT CONFIDENCE.NORM CONFIDENCE.T COT COTH COVARIANCE.P COVARIANCE.S CSC CSCH DAYS DECIMAL
  DROP ENCODEURL ERF.PRECISE ERFC.PRECISE EXPAND EXPON.DIST F.DIST F.DIST.RT F.INV F.INV.RT F.TEST FIELDVALUE FILTERXML
  FLOOR.MATH FLOOR.PRECISE FORECAST.ETS FORECAST.ETS.CONFINT FORECAST.ETS.SEASONALITY FORECAST.ETS.STAT FORECAST.LINEAR
  FORMULATEXT GAMMA GAMMA.DIST GAMMA.INV GAMMALN.PRECISE GAUSS GROUPBY HSTACK HYPGEOM.DIST IFNA IFS IMCOSH IMCOT IMCSC IMCSCH
  IMSEC IMSECH IMSINH IMTAN ISFORMULA ISOMITTED ISOWEEKNUM LAMBDA LET LOGNORM.DIST LOGNORM.INV MAKEARRAY MAP MAXIFS MINIFS
  MODE.MULT MODE.SNGL MUNIT NEGBINOM.DIST NORM.DIST NORM.INV NORM.S.DIST NORM.S.INV NUMBERVALUE PDURATION PERCENTILE.EXC
  PERCENTILE.INC PERCENTOF PERCENTRANK.EXC PERCENTRANK.INC PERMUTATIONA PHI PIVOTBY POISSON.DIST QUARTILE.EXC QUARTILE.INC
  RANDARRAY RANK.AVG RANK.EQ REDUCE REGEXEXTRACT REGEXREPLACE REGEXTEST RRI SCAN SEC SECH SEQUENCE SHEET SHEETS SKEW.P SORTBY
  STDEV.P STDEV.S SWITCH T.DIST T.DIST.2T T.DIST.RT T.INV T.INV.2T T.TEST TAKE TEXTAFTER TEXTBEFORE TEXTJOIN TEXTSPLIT TOCOL
  TOROW TRIMRANGE UNICHAR UNICODE UNIQUE VALUETOTEXT VAR.P VAR.S VSTACK WEIBULL.DIST WRAPCOLS WRAPROWS XLOOKUP XMATCH XOR
  Z.TEST`.split(/\s+/),
);
/**
 * These two get a double prefix: `SORT(` is written as `_xlfn._xlws.SORT(`. The pattern below
 * repeats, so it takes off both at once.
 */
const NEWER_OF_SHEETS = new Set(['FILTER', 'SORT']);
const PREFIXES = /^(?:_xl(?:fn|ws|pm)\.)+/i;

/**
 * An argument that is nothing but a name, also in brackets, as LAMBDA's optional parameters are.
 * `x+1` doesn't match.
 */
const NAME = /^\s*\[?\s*([\p{L}_\\][\p{L}\p{N}_.]*)\s*\]?\s*$/u;

/** Names that LET and LAMBDA declare, with the part of the formula in which they count. */
function declaredNames(formula: string) {
  const found: { readonly name: string; readonly from: number; readonly to: number }[] = [];
  const open: { readonly call: string; readonly from: number; readonly cuts: number[] }[] = [];
  // Texts, quoted names and arrays are matched whole, so that commas and brackets inside them
  // don't split arguments.
  for (const { 0: token, index } of formula.matchAll(
    /"[^"]*"|'[^']*'|\{[^}]*\}|(?:[\p{L}_][\p{L}\p{N}_.]*)?\(|[),]/gu,
  )) {
    if (token.endsWith('(')) {
      const call = withoutPrefix(token.slice(0, -1)).toUpperCase();
      open.push({ call, from: index, cuts: [index + token.length] });
    } else if (token === ',') open.at(-1)?.cuts.push(index + 1);
    else if (token === ')') {
      const { call = '', from = 0, cuts = [] } = open.pop() ?? {};
      const isName = (place: number) => call === 'LAMBDA' || (call === 'LET' && place % 2 === 0);
      // The last one is what they calculate.
      for (const [place, cut] of cuts.slice(0, -1).entries()) {
        // `LET(x,1,x+1)` has cuts at 4, 6 and 8. The first argument is the slice from 4 to 5,
        // without its comma: `x`, which counts from 0 up to the closing bracket at 11. In LET only
        // even places are names, the odd ones their values.
        const [, name] = NAME.exec(formula.slice(cut, cuts[place + 1]! - 1)) ?? [];
        if (name && isName(place)) found.push({ name: withoutPrefix(name).toLowerCase(), from, to: index });
      }
    }
  }
  return found;
}

/** A formula as the file has to hold it, from how somebody enters it. */
export function writtenFormula(formula: string): string {
  const declared = /LET|LAMBDA/i.test(formula) ? declaredNames(formula) : [];
  return rewrite(formula, (part, next, before) => {
    const isDeclared = declared.some(
      ({ name, from, to }) => name === part.toLowerCase() && before.length >= from && before.length < to,
    );
    // Comes before the check for a bracket, because a declared name can be called like a function:
    // `f(2)`. Before a "!" the same word is a sheet.
    if (next !== '!' && isDeclared) return `_xlpm.${part}`;
    const name = part.toUpperCase();
    if (next !== '(') return part;
    if (NEWER_OF_SHEETS.has(name)) return `_xlfn._xlws.${name}`;
    // A name that already has its prefix isn't in the set and stays as it is, so nothing is
    // prefixed twice.
    return NEWER.has(name) ? `_xlfn.${name}` : part;
  });
}

/** Also those that only Excel itself can calculate. */
export const isExcelFunction = (name: string) =>
  NEWER.has(name) || NEWER_OF_SHEETS.has(name) || name === 'GETPIVOTDATA' || name === 'BAHTTEXT';

export const withoutPrefix = (name: string) => name.replace(PREFIXES, '');

/** The other way round: as Excel shows it. */
export const shownFormula = (formula: string) => (formula.includes('_xl') ? rewrite(formula, withoutPrefix) : formula);
