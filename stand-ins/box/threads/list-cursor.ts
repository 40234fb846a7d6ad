import { createHash } from 'node:crypto';
import { z } from 'zod';

/** The value that a list is sorted by and the row's number, of the last row that was given. */
const placeSchema = z.tuple([z.union([z.string(), z.int()]), z.int()]);
type Place = z.infer<typeof placeSchema>;

export interface ListCursors {
  write(place: Place): string;
  /** Null for a cursor of another list. */
  read(cursor: string): Place | null;
}

/** Cursors that hold for one list only; they name a place in its order, so rows may come, go and move meanwhile. */
export function listCursors(...list: unknown[]): ListCursors {
  const mark = createHash('sha256').update(JSON.stringify(list)).digest('base64url').slice(0, 12);
  return {
    write: (place) => mark + Buffer.from(JSON.stringify(place)).toString('base64url'),
    read(cursor) {
      if (!cursor.startsWith(mark)) return null;
      try {
        const place = JSON.parse(Buffer.from(cursor.slice(mark.length), 'base64url').toString());
        return placeSchema.safeParse(place).data ?? null;
      } catch {
        return null;
      }
    },
  };
}
