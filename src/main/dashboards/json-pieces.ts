import { isJsonObject } from '../../contract/json-object.ts';

const ENTRIES_AT_ONCE = 200;

/** The JSON text of plain data, in pieces that are each written in a moment: a long list is cut between its entries. */
export function* jsonPieces(value: unknown): Generator<string> {
  if (isJsonObject(value)) {
    let before = '{';
    for (const [key, member] of Object.entries(value)) {
      if (member === undefined) continue;
      yield `${before}${JSON.stringify(key)}:`;
      yield* jsonPieces(member);
      before = ',';
    }
    yield before === '{' ? '{}' : '}';
  } else if (Array.isArray(value) && value.length > ENTRIES_AT_ONCE) {
    for (let at = 0; at < value.length; at += ENTRIES_AT_ONCE) {
      yield (at === 0 ? '[' : ',') + JSON.stringify(value.slice(at, at + ENTRIES_AT_ONCE)).slice(1, -1);
    }
    yield ']';
  } else {
    yield JSON.stringify(value);
  }
}
