import { afterDatasets, type ThreadTable, type ThreadTablesView } from '../../../contract/file-preparation.ts';
import { type DocumentForModel, documentForModel, documentFromModel } from '../../../shared/document-in-message.ts';
import { MARKDOWN_MIME, markdownOfDataUrl } from '../../../shared/markdown-data-url.ts';
import type { PromptPart } from '../../../shared/prompt-request.ts';

/** A document that the server has made of its files, as one part of a message. */
export interface MessageDocument extends DocumentForModel {
  /** The part's place in the message. */
  readonly at: number;
}

export function documentsOf(parts: readonly PromptPart[]): readonly MessageDocument[] {
  return parts.flatMap((part, at) => {
    const document = part.type === 'file' && part.mime === MARKDOWN_MIME ? readDocument(part.url) : null;
    return document ? { at, ...document } : [];
  });
}

/** Null for whatever isn't one whole document of files that the server knows. */
function readDocument(url: string): DocumentForModel | null {
  const document = documentFromModel(markdownOfDataUrl(url) ?? '');
  return document && document.fileIds.length > 0 ? document : null;
}

export type KnownTables = Pick<ThreadTablesView, 'tables' | 'relations'>;

type DocumentText = Pick<MessageDocument, 'name' | 'markdown'>;

/**
 * Puts what the server knows of the tables into the documents of a message: the first part of a table carries the passport
 * of the whole, the others point to it. `chosen` is said once, beside a table that stays in parts.
 */
export function foldTables(
  parts: readonly PromptPart[],
  documents: readonly MessageDocument[],
  known: KnownTables,
  chosen: string,
): readonly PromptPart[] {
  const fold = createFolding(known, chosen);
  const urls = new Map<number, string>();
  for (const document of documents) {
    const folded = fold(document);
    if (!folded) continue;
    const text = documentForModel({ ...document, ...folded });
    urls.set(document.at, `data:${MARKDOWN_MIME};base64,${Buffer.from(text).toString('base64')}`);
  }
  return parts.map((part, at) => {
    const url = urls.get(at);
    return part.type === 'file' && url !== undefined ? { ...part, url } : part;
  });
}

/** Takes the documents in their order, and gives null for one that stays as it is. */
function createFolding({ tables, relations }: KnownTables, chosen: string) {
  const placed = new Set<ThreadTable>();
  let isChoiceTold = false;

  const tellRefusal = (table: ThreadTable) => {
    const told = [table.around, refusalWords(table), isChoiceTold ? '' : chosen];
    isChoiceTold = true;
    return joined(told);
  };

  return ({ name, markdown, fileIds }: MessageDocument): DocumentText | null => {
    const owners = [...new Set(fileIds.flatMap((id) => tables.filter((table) => table.fileIds.includes(id))))];
    const [first] = owners;
    if (!first) {
      const relation = fileIds.length === 1 && relations.find(({ fileId }) => fileId === fileIds[0]);
      return relation ? { name, markdown: afterDatasets(markdown, relation.markdown) } : null;
    }
    // A document of several files is replaced only by a table that holds them all.
    if (fileIds.length > 1 && (owners.length > 1 || !fileIds.every((id) => first.fileIds.includes(id)))) return null;

    const fresh = new Set(owners.filter((table) => !placed.has(table)));
    for (const table of fresh) placed.add(table);
    const sections = owners.flatMap((table) => {
      if (isWhole(table)) return fresh.has(table) ? table.markdown : partLine(table);
      return fresh.has(table) ? tellRefusal(table) : [];
    });
    if (sections.length === 0) return null;
    const becomesWhole = owners.length === 1 && fresh.has(first) && isWhole(first);
    return {
      name: becomesWhole ? first.title : name,
      markdown: joined([...sections, owners.every(isWhole) ? '' : markdown]),
    };
  };
}

const isWhole = (table: ThreadTable): table is ThreadTable & { readonly markdown: string } =>
  table.state === 'ready' && Boolean(table.markdown);

const joined = (sections: readonly (string | undefined)[]) => sections.filter(Boolean).join('\n\n');

const REASONS: ReadonlyMap<string | undefined, string> = new Map([
  ['too_many_parts', 'частей больше, чем собирает подготовка'],
  ['too_large', 'таблица слишком большая для сборки'],
  ['timeout', 'сборка не уложилась во время'],
  ['convert_failed', 'части не удалось разобрать'],
  ['no_table', 'в частях не нашлось таблицы'],
  ['not_assembled', 'сборка не дошла до конца'],
]);

/** Why a table could not be put together, for the person and for the model. */
export function refusalWords({ title, note, reason }: ThreadTable): string {
  return note || `Таблицу «${title}» собрать из частей не удалось: ${REASONS.get(reason) ?? 'сборка не удалась'}.`;
}

const partLine = ({ title }: ThreadTable): string =>
  `Часть таблицы «${title}»: её строки уже в собранной таблице — паспорт целого в этом сообщении выше.`;
