import { createSeen } from '../seeing/seen-text.ts';

/** What a person sees of this document, for all who read it. */
export const seen = createSeen();

let still = {};
let size = { width: innerWidth, height: innerHeight };

/** Asked of the browser itself it takes longer than a comparison with it. */
export const screenSize = () => size;

/** Remembers what was found of each place until the page is looked at anew. */
export function keptWhileStill<Place extends Node, Value>(find: (place: Place) => Value): (place: Place) => Value {
  let found = new WeakMap<Place, Value>();
  let foundIn = still;
  return (place) => {
    if (foundIn !== still) {
      found = new WeakMap();
      foundIn = still;
    }
    if (found.has(place)) return found.get(place) as Value;
    const value = find(place);
    found.set(place, value);
    return value;
  };
}

/** The page may have moved since. */
export function lookAnew(): void {
  seen.reset();
  still = {};
  size = { width: innerWidth, height: innerHeight };
}
