/*
 * Puts together what the engine is told of a chat: its working folder first, then the preset if
 * there is one, then the notice for temporary chats, joined by line breaks.
 */
import type { TurnPreset } from '../../../shared/prompt-request.ts';

const TEMPORARY_CHAT =
  'Это временный чат: дашбордов здесь нет. На просьбу о дашборде скажи, что он строится в обычном чате, и ответь на вопрос текстом.';

/** What the engine is told of the chat with every message. */
export function systemPrompt(workingDirectory: string | null, temporary: boolean, preset?: TurnPreset): string {
  // What doesn't apply is spread as an empty array, so it leaves no blank line behind.
  return [
    workingFolderBlock(workingDirectory),
    ...(preset ? presetSystemBlock(preset) : []),
    ...(temporary ? [TEMPORARY_CHAT] : []),
  ].join('\n');
}

const workingFolderBlock = (workingDirectory: string | null) =>
  workingDirectory === null
    ? 'Рабочей папки у этого чата нет: своих файлов человек не открывал. Созданные файлы остаются в файлах чата и живут столько же, сколько чат. Человек найдёт их так: значок папки вверху чата, «Показать в файловом менеджере».'
    : `Человек открыл этому чату свою папку — ${workingDirectory}. Берись за её файлы, когда человек об этом просит, и обращайся к ним по полному пути. Новые файлы для человека сохраняй туда же.`;

function presetSystemBlock({ title, sites, connected, notConnected }: TurnPreset): readonly string[] {
  // Each row pairs a list with the sentence that names its items, and a row with an empty list is
  // dropped below. With sites A and B, nothing connected and C not connected, the block has three
  // lines: the title, one with «A, B» and one with «C».
  const lines: readonly (readonly [items: readonly string[], line: (list: string) => string])[] = [
    [sites, (list) => `Во встроенном браузере открыты кабинеты: ${list}. Человек может быть в них залогинен.`],
    [connected, (list) => `Для этой работы в первую очередь используй коннекторы: ${list}.`],
    [
      notConnected,
      (list) =>
        `Не подключены у пользователя: ${list}. Если для задачи они нужны, скажи об этом прямо и предложи подключить; не подменяй их данные догадками.`,
    ],
  ];
  const told = lines.filter(([items]) => items.length > 0).map(([items, line]) => line(items.join(', ')));
  return [`Это чат рабочего места «${title}».`, ...told];
}
