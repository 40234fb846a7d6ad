/*
 * Answers a request to sum up the conversation with a list made from the messages themselves, one
 * line for each request, reply or group of calls.
 */
import { type ChatRequest, callsOf, textsOf } from './chat-request.ts';
import { shortened } from './practice-answer.ts';
import { typedText } from './read-turn.ts';

const ASKED = /\bsummar|\brecord of (?:a|the) conversation/i;
const HEADING = '## О чём шла речь';
const MOST_LINES = 12;

/** What was said, when the engine asks for it to go on with less; null for every other request. */
export function summaryAskedFor({ messages, tools = [] }: ChatRequest): string | null {
  // Only the first and last messages are searched, so the word in the middle of a chat doesn't
  // count.
  const asking = [messages[0]!, messages.at(-1)!].filter(({ role }) => role !== 'assistant');
  if (tools.length > 0 || !asking.some((message) => textsOf(message).some((text) => ASKED.test(text)))) return null;
  const texts = messages.map((message) => textsOf(message).join('\n').trim());
  // The latest earlier summary stands for all before it; its lines are carried over.
  const before = texts.findLastIndex((text) => text.startsWith(HEADING));
  const said = messages.slice(before + 1, -1);
  const lines = said.flatMap((message) => {
    if (message.role === 'user') return [`- Просьба: «${shortened(typedText(message), 100)}»`];
    const called = callsOf(message).map((call) => `\`${call.function.name}\``);
    if (called.length > 0) return [`- Вызвано: ${called.join(', ')}`];
    return message.role === 'assistant' ? [`- Ответ: «${shortened(textsOf(message).join(' '), 100)}»`] : [];
  });
  const earlier = before < 0 ? [] : texts[before]!.split('\n').slice(1);
  // 10 carried lines and 5 new ones make 15, so the oldest 3 drop out; the heading isn't counted.
  return [HEADING, ...[...earlier, ...lines].slice(-MOST_LINES)].join('\n');
}
