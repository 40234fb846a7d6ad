/*
 * Answers questions about stored files from their document maps, in text of limited size. Each
 * single-file method goes through about, which first settles whether the file is prepared and
 * readable and only then runs the given answer on its map. A search over several files maps them
 * all first and searches those that could be mapped. Apart from summaries, texts leave through
 * told, which mends broken characters and marks them ready, while a BadAddress passes unchanged.
 */
import type {
  FileFindQuery,
  FileImageAnswer,
  FileOutlineQuery,
  FileReadQuery,
  FileSummaryAnswer,
  FileSummaryQuery,
  FileTablesQuery,
  ThreadFilesFindQuery,
} from '../../../src/contract/files.ts';
import type { BoxParts } from '../box-parts.ts';
import { inSteps } from '../dashboards/in-steps.ts';
import { msUntilPrepared, type StoredFile } from '../files/stored-files.ts';
import { BadAddress, findSpan } from './addresses.ts';
import type { DocumentMap } from './document-map.ts';
import { findInDocuments } from './find-in-documents.ts';
import { keepMaps } from './kept-maps.ts';
import { listTables } from './list-tables.ts';
import { readPart } from './read-part.ts';
import { showOutline } from './show-outline.ts';
import { createSummaries } from './summaries.ts';

type ImageAnswer = FileImageAnswer | BadAddress;

type MappedFile =
  { readonly state: 'mapped'; readonly map: DocumentMap } | Exclude<FileImageAnswer, { state: 'ready' }>;

/** Answers about documents, in words for a model. */
export interface DocumentImages {
  /** For who counts with it. */
  map(file: StoredFile): Promise<MappedFile>;
  outline(file: StoredFile, query: FileOutlineQuery): Promise<ImageAnswer>;
  read(file: StoredFile, query: FileReadQuery): Promise<ImageAnswer>;
  tables(file: StoredFile, query: FileTablesQuery): Promise<ImageAnswer>;
  summary(file: StoredFile, query: FileSummaryQuery): Promise<FileSummaryAnswer | BadAddress>;
  find(file: StoredFile, query: FileFindQuery): Promise<ImageAnswer>;
  findInAll(files: readonly StoredFile[], query: ThreadFilesFindQuery): Promise<ImageAnswer>;
}

/** How large an answer is, in tokens, when nobody says. */
const BUDGET = { outline: 3000, read: 8000, find: 2000, tables: 3000 };
const BUDGET_MAX = 30_000;
/** Less has no room for a sentence and for how to go on. */
const BUDGET_MIN = 100;
const NAMES_SHOWN = 10;

const PREPARING = { state: 'preparing' } as const;

export function createDocumentImages({ blobs, settings }: Pick<BoxParts, 'blobs' | 'settings'>): DocumentImages {
  const mapOf = keepMaps(blobs);
  const summarise = createSummaries(settings);

  const about = async <Answer>(
    file: StoredFile,
    answer: (map: DocumentMap) => Answer | Promise<Answer>,
  ): Promise<Answer | Exclude<FileImageAnswer, { state: 'ready' }>> => {
    // Comes before the map is asked for, so no work on the file starts from here while it counts
    // as preparing.
    if (msUntilPrepared(file, settings) > 0) return PREPARING;
    const map = await mapOf(file);
    if (map === 'unsupported_type') return { state: 'unsupported' };
    // A map that is a string is the reason why there is none.
    return typeof map === 'string' ? { state: 'failed', reason: map } : answer(map);
  };

  const mapped = (file: StoredFile): Promise<MappedFile> => about(file, (map) => ({ state: 'mapped', map }));

  return {
    map: mapped,
    outline: (file, { budget, ...branch }) =>
      about(file, (map) => told(showOutline(map, { ...branch, budget: within(budget ?? BUDGET.outline) }))),
    read: (file, { address, budget = BUDGET.read }) =>
      about(file, (map) => {
        const span = findSpan(map, address);
        return span instanceof BadAddress ? span : told(readPart(map, span, within(budget)));
      }),
    tables: (file, { offset = 0, budget = BUDGET.tables }) =>
      about(file, (map) => told(listTables(map, { offset, budget: within(budget) }))),
    summary: (file, { address }) => about(file, (map) => summarise(file, map, address)),
    // The file's hash alone is the state, so a snapshot stays good as long as the content does.
    find: (file, { budget = BUDGET.find, ...query }) =>
      about(file, async (map) =>
        told(await inSteps(findInDocuments([{ map, state: file.sha256 }], { ...query, budget: within(budget) }))),
      ),

    async findInAll(files, { budget = BUDGET.find, ...query }) {
      // Keeps the order of files, so that read[place] belongs to files[place] below.
      const read = await Promise.all(files.map(mapped));
      // One file still in preparation holds back the answer for all: once it joined, offsets and
      // snapshot would no longer fit.
      if (read.some(({ state }) => state === 'preparing')) return PREPARING;
      const documents = read.flatMap((image, place) => {
        const { id, name, sha256 } = files[place]!;
        // With the id in the state, a snapshot also ends when a file is replaced by another of the
        // same content. Returning an empty list drops files without a map.
        return image.state === 'mapped' ? { map: image.map, state: id + sha256, title: `«${name}» (${id})` } : [];
      });
      const others = files.filter((_, place) => read[place]?.state !== 'mapped').map(({ name }) => `«${name}»`);
      const named = others.slice(0, NAMES_SHOWN).join(', ') + (others.length > NAMES_SHOWN ? ' and others' : '');
      // This note is added to the text after the search, on top of its budget.
      const unread = others.length > 0 ? `\n[Not searched, since their text can't be read: ${named}.]` : '';
      if (documents.length === 0) return told(`There is no document to search in this chat.${unread}`);
      const found = await inSteps(findInDocuments(documents, { ...query, budget: within(budget) }));
      // A string is an answer; the other result is a BadAddress, to which no note is added.
      return typeof found === 'string' ? told(found + unread) : found;
    },
  };
}

/**
 * Also raises what is too small: 5 becomes 100, 50000 becomes 30000.
 */
const within = (budget: number) => Math.max(BUDGET_MIN, Math.min(budget, BUDGET_MAX));

/** Half an emoji, also one that a document itself has, makes some model servers refuse the whole request. */
const told = <Text extends string | BadAddress>(text: Text) =>
  text instanceof BadAddress ? text : ({ state: 'ready', text: text.toWellFormed() } as const);
