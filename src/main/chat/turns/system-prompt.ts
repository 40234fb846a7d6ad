/** What the engine is told of the chat with every message. */
export function systemPrompt(workingDirectory: string | null): string {
  return workingDirectory === null
    ? 'Рабочей папки у этого чата нет: своих файлов человек не открывал. Созданные файлы остаются в файлах чата и живут столько же, сколько чат.'
    : `Человек открыл этому чату свою папку — ${workingDirectory}. Берись за её файлы, когда человек об этом просит, и обращайся к ним по полному пути.`;
}
