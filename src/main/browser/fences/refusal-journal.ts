import type { WebPage } from '../../../platform/web/web-pages.ts';
import type { Logger } from '../../log/logger.ts';

const LOG_WINDOW_MS = 60_000;
const NO_PAGE = {};

interface Line {
  readonly writtenAt: number;
  heldBack: number;
}

/** Nothing of the address itself: it may hold secrets. */
interface Refused {
  readonly page: WebPage | null;
  readonly type: string;
  readonly protocol?: string;
  readonly reason: string;
}

/** Writes down what pages were refused, for each page one line a minute of a kind: some ask without end. */
export function createRefusalJournal(log: Logger): { note(refused: Refused): void } {
  const pages = new WeakMap<object, Map<string, Line>>();
  return {
    note({ page, ...fields }) {
      const lines = pages.get(page ?? NO_PAGE) ?? new Map<string, Line>();
      pages.set(page ?? NO_PAGE, lines);
      const kind = `${fields.type} ${fields.reason}`;
      const last = lines.get(kind);
      if (last && Date.now() - last.writtenAt < LOG_WINDOW_MS) {
        last.heldBack += 1;
        return;
      }
      lines.set(kind, { writtenAt: Date.now(), heldBack: 0 });
      log.warn('Blocked a browser tab request', { ...fields, heldBack: last?.heldBack ?? 0 });
    },
  };
}
