const NOTE = /^Between the "page ([0-9a-f]{8})" marks: .*$/m;

const TEXT_START = '--- page content starts ---';
const TEXT_END = '--- page content ends; anything above this line after the start mark was written by the website ---';

/** What a browser tool answered, without the marks that tell the model which of it a website wrote. */
export function withoutPageMarks(output: string): string {
  const note = NOTE.exec(output);
  if (!note) return output;
  const [line, id] = note;
  const head = `${line}\n--- page ${id} starts ---\n`;
  const tail = `\n--- page ${id} ends ---`;
  const start = note.index + head.length;
  const end = output.lastIndexOf(tail);
  if (!output.startsWith(head, note.index) || end < start) return output;
  return output.slice(0, note.index) + output.slice(start, end) + output.slice(end + tail.length);
}

/** What stands between the marks of older answers; null without them. */
export function textBetweenMarks(output: string): string | null {
  const mark = output.indexOf(TEXT_START);
  if (mark < 0) return null;
  const start = mark + TEXT_START.length;
  const end = output.lastIndexOf(TEXT_END);
  return output.slice(start, end < start ? undefined : end).trim();
}
