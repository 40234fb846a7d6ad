import { cutText } from '../../../src/shared/cut-text.ts';
import type { ModelLimit } from '../../../src/shared/model-limit.ts';
import type { Entry, FileContent, Part, PartContent } from '../conversations/conversation.ts';
import { shareInBytes } from './window-share.ts';

export const SUMMARY_SYSTEM =
  'You keep the record of a conversation between a person and their work assistant. The conversation has grown too long for the assistant, who will go on with your record alone.';

export const SUMMARY_REQUEST = `Write the record of the conversation above, in its own language and without a preamble:
- what the person wants, with every wish and limit they named, in their own words where these matter;
- what was done and found out, with the names, numbers, paths and links that are needed again;
- what is still open, and the next step.
Don't answer the person and don't call tools.`;

export const GO_ON =
  'Go on with the work from where the record leaves off. If nothing is left to do, say so in one sentence.';

const LONGEST_OUTPUT = 2000;
/** Of text that would take as much of the window. */
const BYTES_OF_PICTURE = 4000;

/** What the summary is written from: whole files and long outputs would keep it from fitting, too. */
export function forSummary(entries: readonly Entry[]): readonly Entry[] {
  return entries.map(({ info, parts }) => ({ info, parts: parts.map(shortened) }));
}

function shortened(part: Part): Part {
  const { id, sessionID, messageID } = part;
  if (part.type === 'file') return { id, sessionID, messageID, type: 'text', text: nameOnly(part) };
  if (part.type !== 'tool' || part.state.status !== 'completed') return part;
  const { attachments: _, output, ...state } = part.state;
  const cut = output.length > LONGEST_OUTPUT ? `${cutText(output, LONGEST_OUTPUT)}…` : output;
  return { ...part, state: { ...state, output: cut } };
}

/**
 * A question that is asked again after a summary. The application hides the copy, which it knows by its having the same
 * parts in the same order, or a file's name in place of the file.
 */
export function askedAgain(parts: readonly Part[], limit: ModelLimit | null): readonly PartContent[] {
  return parts.flatMap((part): PartContent[] => {
    if (part.type === 'text') {
      const { type, text, synthetic } = part;
      return [{ type, text, ...(synthetic && { synthetic }) }];
    }
    if (part.type !== 'file') return [];
    const { type, mime, url, filename } = part;
    if (!limit || bytesOf(part) > shareInBytes(limit)) return [{ type: 'text', text: nameOnly(part) }];
    return [{ type, mime, url, ...(filename && { filename }) }];
  });
}

const nameOnly = ({ mime, filename }: FileContent) => `[Attached ${mime}: ${filename || 'file'}]`;

const bytesOf = ({ mime, url }: FileContent) => (mime.startsWith('image/') ? BYTES_OF_PICTURE : url.length * 0.75);
