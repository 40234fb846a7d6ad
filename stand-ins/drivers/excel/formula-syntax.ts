const TOKEN = new RegExp(
  [
    /(?<blank>\s+)/u,
    /(?<text>"(?:[^"]|"")*")/u,
    /(?<sheet>'(?:[^']|'')+'!|[\p{L}_][\p{L}\p{N}_.]*(?::[\p{L}_][\p{L}\p{N}_.]*)?!)/u,
    /(?<error>#(?:REF!|NULL!|DIV\/0!|VALUE!|NAME\?|NUM!|N\/A|SPILL!|CALC!))/u,
    /(?<number>(?:\d+\.?\d*|\.\d+)(?:E[+-]?\d+)?)/u,
    /(?<call>[\p{L}_][\p{L}\p{N}_.]*\()/u,
    // Also the column of a table: Sales[[#All],[Sum]].
    /(?<name>[\p{L}_\\$][\p{L}\p{N}_.$\\?]*(?:\[(?:[^[\]]|\[[^[\]]*\])*\])?|\[(?:[^[\]]|\[[^[\]]*\])*\])/u,
    /(?<array>\{[^{}]+\})/u,
    /(?<compare><>|<=|>=)/u,
    /(?<sign>[-+@])/u,
    /(?<operator>[*/^&=<>:])/u,
    /(?<suffix>[%#])/u,
    /(?<open>\()/u,
    /(?<close>\))/u,
    /(?<comma>,)/u,
  ]
    .map(({ source }) => source)
    .join('|'),
  'giuy',
);

const OPERANDS = new Set(['text', 'error', 'number', 'name', 'array']);

/**
 * Whether Excel could read a formula, written without its "=". It calls a whole file damaged in which it can't read one.
 * What the formula's names and functions are is left to the calculation.
 */
export function isReadable(formula: string): boolean {
  /** For each open bracket, whether it is a function's. */
  const open: boolean[] = [];
  let before = 'start';
  let wasBlank = false;
  const isOperand = () => OPERANDS.has(before) || before === 'close' || before === 'suffix';

  TOKEN.lastIndex = 0;
  while (TOKEN.lastIndex < formula.length) {
    const [kind] = Object.entries(TOKEN.exec(formula)?.groups ?? {}).find(([, text]) => text !== undefined) ?? [];
    if (kind === undefined) return false;
    if (kind === 'blank') {
      wasBlank = true;
      continue;
    }
    const begins = OPERANDS.has(kind) || kind === 'call' || kind === 'open' || kind === 'sheet';
    // Between two references a blank means what they share; a function can give a function, which is called at once.
    const isShared = wasBlank && (before === 'name' || before === 'close') && kind !== 'number';
    const isCalledOn = !wasBlank && before === 'close' && kind === 'open';
    if (begins && isOperand() && !isShared && !isCalledOn) return false;
    if (['compare', 'operator', 'suffix'].includes(kind) && !isOperand()) return false;
    if (before === 'sheet' && kind !== 'name' && kind !== 'error' && kind !== 'number') return false;
    if (kind === 'call' || kind === 'open') open.push(kind === 'call');
    const isArgumentLeftOut = open.at(-1) === true && (before === 'call' || before === 'comma');
    if (kind === 'comma' && (open.length === 0 || !(isOperand() || isArgumentLeftOut))) return false;
    if (kind === 'close') {
      if (open.length === 0 || !(isOperand() || isArgumentLeftOut)) return false;
      open.pop();
    }
    before = kind;
    wasBlank = false;
  }
  return open.length === 0 && isOperand();
}
