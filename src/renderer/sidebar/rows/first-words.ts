import { isJsonObject } from '../../../contract/json-object.ts';
import { jsonObjectIn } from '../../../shared/json-object-in.ts';
import { createObservable, useSelected } from '../../state/observable.ts';
import { readStored, writeStored } from '../../state/stored-text.ts';

interface FirstWords {
  /** The title that the engine gave the chat at first. */
  readonly birth: string;
  /** Shown for as long as the chat has that title. */
  readonly words: string;
}

/** What stands for the titles that new chats don't have yet, by chat. */
export type KnownWords = ReadonlyMap<string, FirstWords>;

const STORAGE_KEY = 'orvanta.first-words';
/** Most chats get a better title with their first answer. */
const MAX_REMEMBERED = 1000;

const store = createObservable<{ readonly known: KnownWords }>({ known: readKnown() });

export function useFirstWords(): { readonly known: KnownWords; readonly remember: typeof remember } {
  return { known: useSelected(store, ({ known }) => known), remember };
}

function remember(sessionID: string, birth: string, words: string): void {
  const others = [...store.state.known].filter(([id]) => id !== sessionID);
  const known = new Map([...others, [sessionID, { birth, words }] as const].slice(-MAX_REMEMBERED));
  store.set({ known });
  writeStored(STORAGE_KEY, JSON.stringify(Object.fromEntries(known)));
}

function readKnown(): KnownWords {
  const stored = Object.entries(jsonObjectIn(readStored(STORAGE_KEY) ?? '') ?? {});
  return new Map(stored.flatMap(([id, value]) => (isFirstWords(value) ? [[id, value]] : [])));
}

function isFirstWords(value: unknown): value is FirstWords {
  return isJsonObject(value) && typeof value.birth === 'string' && typeof value.words === 'string';
}
