import { FILES_READ, FILES_SEARCH } from '../../../src/contract/tool-names.ts';
import { tellResults } from './practice-answer.ts';
import type { Turn } from './read-turn.ts';
import type { Work } from './work-through.ts';

/** Looks for a file in the person's library, and reads the first that is found. */
export function readFoundFile(rest: string, { results: [search, ...read] }: Turn): Work {
  const query = rest.replace(/^\P{L}+/u, '').replace(/[\s.!?»"]+$/, '');
  const [fileId] = /fil_[0-9a-f]{32}/.exec(search?.text ?? '') ?? [];
  return {
    moves: [
      { says: `Ищу «${query}» в «Файлах».`, tool: FILES_SEARCH, args: { query } },
      ...(fileId ? [{ tool: FILES_READ, args: { fileId } }] : []),
    ],
    end: fileId ? tellResults(read) : `В «Файлах» нет ничего похожего на «${query}».`,
  };
}
