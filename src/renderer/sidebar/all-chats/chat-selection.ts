import { createObservable, type Settable } from '../../state/observable.ts';

type Ids = readonly string[];

export interface Selection {
  readonly ids: ReadonlySet<string>;
  /** The chat that was switched by itself last. */
  readonly anchor: string | null;
}

/** Also tells that nothing has been chosen since. */
export const NO_SELECTION: Selection = { ids: new Set(), anchor: null };

export function toggleOne({ ids }: Selection, id: string): Selection {
  const others = [...ids].filter((other) => other !== id);
  return { ids: new Set(ids.has(id) ? others : [...others, id]), anchor: id };
}

/** All from the anchor to this one. */
export function selectRange(selection: Selection, order: Ids, id: string): Selection {
  const { ids, anchor } = selection;
  const ends = [order.indexOf(anchor ?? ''), order.indexOf(id)];
  if (ends.includes(-1)) return toggleOne(selection, id);
  return { ids: new Set([...ids, ...order.slice(Math.min(...ends), Math.max(...ends) + 1)]), anchor };
}

export function selectAll(order: Ids): Selection {
  return { ids: new Set(order), anchor: null };
}

interface ChoosingState {
  /** The person has switched to choosing, whether anything is chosen or not. */
  readonly selecting: boolean;
  readonly selection: Selection;
}

/** What is chosen on one screen. */
export type Choosing = Settable<ChoosingState>;

export const createChoosing = (): Choosing => createObservable({ selecting: false, selection: NO_SELECTION });
