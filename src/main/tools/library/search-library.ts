/*
 * Asks the server for the query as a whole and, if that finds nothing, for its words one by one,
 * merging what they find. A listing that fails at any point makes the whole answer UNREACHABLE,
 * not a partial list. The files go out as JSON, cut to SEARCH_RESULTS_MAX, with a note of how many
 * there were if some are left out.
 */
import { LIBRARY_QUERY_MAX_LENGTH } from '../../../contract/file-limits.ts';
import type { LibraryFile } from '../../../contract/files.ts';
import type { BoxFiles } from '../../server/library/box-files.ts';
import { UNREACHABLE } from './chat-library.ts';
import type { LibraryTool } from './library-tool.ts';

const SEARCH_RESULTS_MAX = 20;
const WORD_MIN_LENGTH = 3;
const SEARCH_WORDS_MAX = 5;

const BAD_QUERY = `query must be text of at most ${LIBRARY_QUERY_MAX_LENGTH} characters.`;
const EMPTY_LIBRARY = "The person's library is empty.";
const noMatch = (query: string) =>
  `No file in the person's library matches «${query}». Try a shorter part of the name, or ask the person.`;
const HOW_TO_READ = 'To read a file into this chat, call files_attach with its fileId.';

/** Looks for files by name and by the columns of their tables; without a query it lists the newest. */
export function searchLibrary({ list }: Pick<BoxFiles, 'list'>): LibraryTool {
  return async ({ args }) => {
    // A missing or null query lists the library. The length is checked before trimming, so blanks
    // at the ends count too.
    const given = args.query ?? '';
    if (typeof given !== 'string' || given.length > LIBRARY_QUERY_MAX_LENGTH) return { error: BAD_QUERY };
    const query = given.trim();
    const whole = await list(query ? { q: query } : {});
    if (!whole.ok) return UNREACHABLE;
    // An empty array is truthy, so the check after this catches only the null of a failed search.
    const found = whole.value.length === 0 && query ? await findByWords(list, query) : whole.value;
    if (!found) return UNREACHABLE;
    if (found.length === 0) return { output: query ? noMatch(query) : EMPTY_LIBRARY };
    const files = found.slice(0, SEARCH_RESULTS_MAX).map(listed);
    const more =
      found.length > files.length ? ` Showing ${files.length} of ${found.length}; narrow the query to see others.` : '';
    return { output: `${JSON.stringify({ files })}\n${HOW_TO_READ}${more}` };
  };
}

/** Where no name holds all that was asked for, its single words may find something. Null when the server is out of reach. */
async function findByWords(list: BoxFiles['list'], query: string): Promise<readonly LibraryFile[] | null> {
  const words = wordsOf(query);
  const found = new Map<string, LibraryFile>();
  // An empty list reads as no match; null is kept for a server that didn't answer.
  if (words.length < 2) return [];
  for (const word of words) {
    const listing = await list({ q: word });
    if (!listing.ok) return null;
    // A file that several words find stays one entry, with the details from the last of them.
    for (const file of listing.value) found.set(file.fileId, file);
  }
  // Newest first across all words, so that the cut to SEARCH_RESULTS_MAX drops the oldest.
  return [...found.values()].sort((one, other) => other.createdAtMs - one.createdAtMs);
}

/**
 * «sales_2024 by region» gives sales, 2024 and region: «by» is too short. Repeats go before the
 * cut, so they don't use up places, and each word left costs one request.
 */
function wordsOf(query: string): readonly string[] {
  const words = query.split(/[\s,.;:_\-()«»"']+/u).filter((word) => [...word].length >= WORD_MIN_LENGTH);
  return [...new Set(words)].slice(0, SEARCH_WORDS_MAX);
}

/**
 * The date is the first 10 characters of the ISO form, thus in UTC. JSON leaves matchedColumns out
 * when it is undefined.
 */
const listed = ({ fileId, name, sizeBytes, createdAtMs, matchedColumns }: LibraryFile) => ({
  kind: 'file',
  fileId,
  name,
  sizeBytes,
  added: new Date(createdAtMs).toISOString().slice(0, 'YYYY-MM-DD'.length),
  matchedColumns,
});
