import { cutText } from '../../../src/shared/cut-text.ts';
import type { Entry, PartOf } from '../conversations/conversation.ts';

const MOST_CALLS = 50;
const LONGEST_ARGUMENT = 80;
const LONGEST_LINE_PART = 250;

/** Which calls were made, for the model that goes on with a summary: what it forgot it would do a second time. */
export function madeCalls(entries: readonly Entry[]): string | null {
  const calls = entries.flatMap(({ parts }) =>
    parts.filter((part) => part.type === 'tool').filter(({ state }) => state.status !== 'pending'),
  );
  if (calls.length === 0) return null;
  const unlisted = calls.length - MOST_CALLS;
  return [
    'These calls were made before the summary, oldest first, as the program that made them has noted them. What they changed stays changed: repeat none unless it is asked for again.',
    ...(unlisted > 0 ? [`- ${unlisted} earlier ones that aren't listed`] : []),
    ...calls
      .slice(-MOST_CALLS)
      .map(({ tool, state }) => `- ${tool} ${shortArguments(state.input)}: ${outcomeOf(state)}`),
  ].join('\n');
}

function shortArguments(input: PartOf<'tool'>['state']['input']): string {
  // Each by itself, so that a long text doesn't hide where it went.
  const text = JSON.stringify(input, (_, value) => (typeof value === 'string' ? cut(value, LONGEST_ARGUMENT) : value));
  return cut(text, LONGEST_LINE_PART);
}

function outcomeOf(state: PartOf<'tool'>['state']): string {
  if (state.status === 'completed') return 'succeeded';
  if (state.status !== 'error' || state.metadata?.interrupted) return 'broken off, so it may have happened or not';
  return `failed: ${cut(state.error.replace(/\s+/g, ' '), LONGEST_LINE_PART)}`;
}

const cut = (text: string, most: number) => (text.length > most ? `${cutText(text, most)}…` : text);
