/*
 * Reads one file for the model, either as numbered text or as an attachment. The path first goes
 * through `enter`, and what that returns is used for all reading and naming. The extension alone
 * then decides between attachment and text, and text is cut by lines and characters with a hint on
 * where to go on.
 */
import { extname } from 'node:path';
import { z } from 'zod';
import { defineTool } from './engine-tool.ts';
import { enter } from './place.ts';
import { asText, readBytes } from './text-file.ts';

const MAX_LINES = 2000;
const MAX_CHARS = 60_000;
const MAX_LINE_CHARS = 2000;

/** Given to the model as they are. */
const SHOWN_FILES: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.pdf': 'application/pdf',
};

export const readTool = defineTool({
  id: 'read',
  description: `Reads a file: text with line numbers, at most ${MAX_LINES} lines at once, or a picture or PDF to look at. Read a file before you edit it.`,
  args: {
    filePath: z.string().min(1).describe("The file's path, absolute or within the chat's folder"),
    offset: z.int().positive().default(1).describe('The first line to read, from 1'),
    limit: z.int().positive().max(MAX_LINES).default(MAX_LINES).describe('How many lines to read'),
  },
  async execute({ filePath, offset, limit }, call) {
    const place = await enter(call, 'read', filePath);
    const { name } = place;
    const bytes = await readBytes(place);
    const mime = SHOWN_FILES[extname(place.path).toLowerCase()];
    if (mime) {
      const url = `data:${mime};base64,${bytes.toString('base64')}`;
      return {
        title: name,
        output: `${name} is attached.`,
        attachments: [{ type: 'file', mime, url, filename: name }],
      };
    }
    // Without this, splitting the empty text would give one blank line numbered 1.
    if (bytes.length === 0) return { title: name, output: `${name} is empty.` };
    // The last line end closes a line and starts no new one: "a\nb\n" counts as 2 lines, not 3.
    const lines = asText(bytes, name).replace(/\n$/, '').split('\n');
    if (offset > lines.length) throw new Error(`${name} has only ${lines.length} lines. Read from an earlier one.`);
    return { title: name, output: numbered(lines, offset, limit) };
  },
});

function numbered(lines: readonly string[], first: number, limit: number): string {
  const shown: string[] = [];
  let chars = 0;
  for (const [index, line] of lines.slice(first - 1, first - 1 + limit).entries()) {
    const whole = line.replace(/\r$/, '');
    const text = whole.length > MAX_LINE_CHARS ? `${whole.slice(0, MAX_LINE_CHARS)}… (the line goes on)` : whole;
    chars += text.length;
    // Checked before the line is added, so the total stays within the limit: 30 lines of 2000
    // characters make exactly 60,000, and the 31st stops the loop. The first line is let through
    // regardless, so that each call moves on.
    if (chars > MAX_CHARS && shown.length > 0) break;
    shown.push(`${first + index}\t${text}`);
  }
  // Counts what was shown, not what was asked for, so the offset is right after an early stop too.
  const next = first + shown.length;
  const rest = next <= lines.length ? `\n(There are ${lines.length} lines. Read on with offset ${next}.)` : '';
  return shown.join('\n') + rest;
}
