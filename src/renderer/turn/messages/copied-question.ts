import { type EngineRecord, textOf } from './engine-record.ts';

/** Whether these parts ask the same again. A file may have become a text that only names it. */
export function isCopiedQuestion(parts: readonly EngineRecord[], question: readonly EngineRecord[]): boolean {
  return parts.length === question.length && question.every((asked, index) => isCopiedPart(parts[index] ?? {}, asked));
}

function isCopiedPart(part: EngineRecord, asked: EngineRecord): boolean {
  if (part.type === 'text' && asked.type === 'file') {
    return part.text === `[Attached ${textOf(asked.mime) ?? ''}: ${textOf(asked.filename) || 'file'}]`;
  }
  if (part.type !== asked.type) return false;
  return part.type === 'file' ? part.url === asked.url : part.text === asked.text;
}
