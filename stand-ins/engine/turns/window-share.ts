import type { ModelLimit } from '../../../src/shared/model-limit.ts';

const BYTES_PER_TOKEN = 4;
const SHARES_OF_WINDOW = 4;

/** The most text that one file or one answer of a tool may bring: a quarter of the model's window. */
export const shareInBytes = ({ context }: ModelLimit) => (context * BYTES_PER_TOKEN) / SHARES_OF_WINDOW;

/**
 * A tool's answer as the model gets it. Whole, a long one would push out the conversation and with it the memory of the
 * call, which would then be made a second time.
 */
export function cutToShare(answer: string, limit: ModelLimit | null): string {
  const bytes = Buffer.from(answer);
  if (!limit || bytes.length <= shareInBytes(limit)) return answer;
  const note = `\n\n[The rest is cut: the answer has ${answer.length} characters, which is too much for you at once. The call itself was carried out in full: don't repeat it as it is. If you need the rest, ask for less at a time.]`;
  const room = Math.max(0, shareInBytes(limit) - Buffer.byteLength(note));
  // As a stream, a character that the cut goes through is left out.
  return new TextDecoder().decode(bytes.subarray(0, room), { stream: true }) + note;
}
