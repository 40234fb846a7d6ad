import type { ToolResult } from './read-turn.ts';

const MOST_INLINE_CHARS = 200;
const MOST_CHARS = 2000;

/** A sentence for each call: what came back, also when that is a refusal or a failure. */
export const tellResults = (results: readonly ToolResult[]) => results.map(tellResult).join('\n\n');

function tellResult({ tool, text }: ToolResult): string {
  const said = text.trim();
  // A helper answers in Markdown, as the model itself does. The last line, by which it can be asked on, isn't for people.
  if (tool === 'task') return `Помощник ответил:\n\n${said.replace(/\s*\(task_id: \S+\)$/, '')}`;
  if (!said) return `\`${tool}\` выполнен, ответ пуст.`;
  if (said.length <= MOST_INLINE_CHARS && !said.includes('\n')) return `\`${tool}\` ответил: «${said}»`;
  // Longer than any that stands in the text, or the block would end there.
  const fence = '`'.repeat(Math.max(3, ...[...said.matchAll(/`+/g)].map(([run]) => run.length + 1)));
  const shown = said.length <= MOST_CHARS ? said : `${said.slice(0, MOST_CHARS)}\n…`;
  return `\`${tool}\` ответил:\n\n${fence}text\n${shown}\n${fence}`;
}
