/*
 * Keeps the shown and folded rows of each section, and the order of the sections, in one
 * observable. Sections publish their rows independently and arrange sets the order; the flat lists
 * are put together only when asked for. Rows of a section that isn't in the order are held but not
 * listed.
 */
import { createObservable, type Observable } from '../../state/observable.ts';
import { sameItems } from '../../state/unchanged.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';

type Rows = readonly SidebarRow[];

interface SectionRows {
  readonly shown: Rows;
  /** In a folded section or bucket. */
  readonly folded: Rows;
}

interface VisibleOrderState {
  readonly sectionOrder: readonly string[];
  readonly sections: ReadonlyMap<string, SectionRows>;
}

/** The rows of the sidebar as they are drawn, for those who walk along them or look for one. */
export interface VisibleOrder extends Observable<VisibleOrderState> {
  arrange(sectionOrder: readonly string[]): void;
  /** Told before the rows are painted. */
  publish(section: string, rows: SectionRows): void;
  drop(section: string): void;
}

export function createVisibleOrder(): VisibleOrder {
  const store = createObservable<VisibleOrderState>({ sectionOrder: [], sections: new Map() });
  return Object.assign(store, {
    arrange: (sectionOrder: readonly string[]) => store.set({ sectionOrder }),
    publish(section: string, { shown, folded }: SectionRows) {
      const { sections } = store.state;
      const known = sections.get(section);
      // Rows may come as new arrays with the same items; stopping here spares subscribers a
      // needless change.
      if (known && sameItems(known.shown, shown) && sameItems(known.folded, folded)) return;
      // A new map leaves the earlier state untouched for those who still hold it.
      store.set({ sections: new Map(sections).set(section, { shown, folded }) });
    },
    drop(section: string) {
      store.set({ sections: new Map([...store.state.sections].filter(([id]) => id !== section)) });
    },
  });
}

/**
 * A section that is arranged but not yet published adds nothing: with the order a, b and only b
 * known, the result is the rows of b.
 */
const rowsOf = ({ sectionOrder, sections }: VisibleOrderState, which: keyof SectionRows): Rows =>
  sectionOrder.flatMap((section) => sections.get(section)?.[which] ?? []);

export const visibleRows = (state: VisibleOrderState) => rowsOf(state, 'shown');
export const foldedRows = (state: VisibleOrderState) => rowsOf(state, 'folded');
