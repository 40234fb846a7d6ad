/**
 * Estimates from the text alone whether a diagram would take too long, before mermaid is given it.
 * Any source is measured by its length; one that looks like a gantt chart also by the days it
 * covers. For those days `ganttDays` adds up durations and dates, which it reads with a reader
 * that `dateReader` builds from the chart's own `dateFormat`. The sum is deliberately rough and
 * counts some time twice, so it serves for comparing with the limit and not as a real length.
 */
const MAX_DIAGRAM_CHARS = 50_000;
const MAX_GANTT_DAYS = 36_525;
const MS_PER_DAY = 86_400_000;
const DEFAULT_DATE_FORMAT = 'YYYY-MM-DD';

/** Why a diagram would take too long to draw; null when it can be drawn. */
export function diagramRefusal(source: string): string | null {
  if (source.length > MAX_DIAGRAM_CHARS) return 'The diagram text is too long to draw';
  // Finds the keyword at the start of the text or right after a line break, `;` or `%`, so
  // directives may come before it. Elsewhere in a line, such as in a label, the word doesn't
  // count.
  const isGantt = /(?:^\s*|[\n;%])gantt\b/i.test(source);
  return isGantt && ganttDays(source) > MAX_GANTT_DAYS ? 'The gantt chart covers too much time to draw' : null;
}

const DAYS_PER_UNIT: Readonly<Record<string, number>> = {
  ms: 1 / MS_PER_DAY,
  s: 1 / 86_400,
  m: 1 / 1440,
  h: 1 / 24,
  d: 1,
  w: 7,
  M: 30,
  y: 365,
};

/** About how much time a chart covers: its durations, its tasks from date to date, and its whole span. */
export function ganttDays(source: string): number {
  const format = /dateFormat\s+([^\n;]*)/i.exec(source)?.[1]?.trim() ?? DEFAULT_DATE_FORMAT;
  const readDate = dateReader(format);
  // The look-behind and look-ahead keep out digits within names, and units that are only the start
  // of a word, like the `5m` of `5min`. Case matters: `M` is 30 days, `m` a minute.
  const durations = [...source.matchAll(/(?<![A-Za-z\d_.])(\d+(?:\.\d+)?)(ms|[Mdhmswy])(?![A-Za-z\d_])/g)];
  let days = durations.reduce((sum, [, amount, unit = '']) => sum + Number(amount) * (DAYS_PER_UNIT[unit] ?? 0), 0);

  const dates: number[] = [];
  for (const statement of source.split(/[\n;]/)) {
    const colon = statement.indexOf(':');
    if (colon < 0) continue;
    const pieces = statement.slice(colon + 1).split(',');
    // The last two pieces can be start and end; tags and ids come before them. With a single piece
    // there is no start.
    const [startText, endText = ''] = [pieces.at(-2)?.trim(), pieces.at(-1)?.trim()];
    const end = readDate(endText);
    const start = startText === undefined ? null : readDate(startText);
    for (const date of [start, end]) if (date !== null) dates.push(date);
    // A start that isn't in the chart's format may still be one that the browser can parse. It
    // counts for the task but not for the whole span.
    const from = start ?? (startText === undefined ? Number.NaN : Date.parse(startText));
    if (end !== null && !Number.isNaN(from)) days += daysBetween(from, end);
  }
  const sorted = dates.toSorted((one, other) => one - other);
  // Without dates this adds 0. One task from 2000-01-01 to 2049-12-31 gives 18,262 days twice,
  // 36,524, just within the limit.
  return days + daysBetween(sorted[0] ?? 0, sorted.at(-1) ?? 0);
}

const daysBetween = (from: number, to: number) => Math.abs(to - from) / MS_PER_DAY;

type DateField = 'year' | 'shortYear' | 'month' | 'day' | 'seconds' | 'milliseconds';

const FIELD_PATTERNS: Readonly<Record<string, readonly [string, DateField]>> = {
  YYYY: [String.raw`\d{4}`, 'year'],
  YY: [String.raw`\d{2}`, 'shortYear'],
  MM: [String.raw`\d{2}`, 'month'],
  M: [String.raw`\d{1,2}`, 'month'],
  DD: [String.raw`\d{2}`, 'day'],
  D: [String.raw`\d{1,2}`, 'day'],
  X: [String.raw`\d+(?:\.\d+)?`, 'seconds'],
  x: [String.raw`\d+`, 'milliseconds'],
};

/** With a longer text, a format of many loose parts would take the page minutes to try. */
const LONGEST_DATE_CHARS = 32;

/** Reads dates of one format as milliseconds since the epoch; null for what isn't one. */
export function dateReader(format: string): (text: string) => number | null {
  const fields: DateField[] = [];
  // Longer tokens come first, or `YYYY` would be read as two `YY`. Only known fields make a
  // capturing group, so the place in `fields` plus one is the number of the group.
  const pattern = (format.match(/YYYY|YY|MMMM|MMM|MM|M|DD|D|X|x|[A-Za-z]+|[^A-Za-z]+/g) ?? []).map((token) => {
    const known = FIELD_PATTERNS[token];
    if (known) {
      fields.push(known[1]);
      return `(${known[0]})`;
    }
    // Other letters, such as hours or names of months, match anything; punctuation must match
    // literally.
    return /[A-Za-z]/.test(token) ? '.*?' : token.replace(/[\\^$.*+?()[\]{}|]/g, String.raw`\$&`);
  });
  const whole = new RegExp(`^${pattern.join('')}$`);
  return (text) => {
    const match = text.length <= LONGEST_DATE_CHARS && whole.exec(text);
    if (!match || fields.length === 0) return null;
    const read = (field: DateField) => {
      const place = fields.indexOf(field);
      return place < 0 ? null : Number(match[place + 1]);
    };
    const seconds = read('seconds');
    // Two digits belong to this century: 20 becomes 2020. A format without a year falls back to
    // 2000, and a missing month or day to the first.
    const year = read('year') ?? 2000 + (read('shortYear') ?? 0);
    return (
      read('milliseconds') ??
      (seconds === null ? Date.UTC(year, (read('month') ?? 1) - 1, read('day') ?? 1) : seconds * 1000)
    );
  };
}
