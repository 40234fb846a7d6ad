/*
 * Caches the maps of documents by content and file extension, up to a total number of tokens. It
 * keeps promises, so requests that come while a map is being made share the work.
 */
import { type DocumentFailureCode, documentExtensionOf } from '../../../src/contract/documents.ts';
import type { BoxParts } from '../box-parts.ts';
import { inSteps } from '../dashboards/in-steps.ts';
import { blocksOf } from '../documents/read-document.ts';
import type { StoredFile } from '../files/stored-files.ts';
import { type DocumentMap, mapDocument } from './document-map.ts';

type MapOrFailure = DocumentMap | DocumentFailureCode;

/** About 100 MB of text. */
const KEPT_TOKENS = 25_000_000;

/** Makes the map of each document once, and keeps those that were last asked for. */
export function keepMaps(blobs: BoxParts['blobs']): (file: StoredFile) => Promise<MapOrFailure> {
  const kept = new Map<string, { readonly map: Promise<MapOrFailure>; tokens: number }>();

  const forgetOldest = () => {
    let tokens = 0;
    // Counts from the newest back, dropped ones included: behind 20 million tokens, one of 10
    // million goes, and so does an older one of 1 million. The newest stays, however large.
    for (const [key, document] of [...kept].reverse()) {
      tokens += document.tokens;
      if (tokens > KEPT_TOKENS && tokens > document.tokens) kept.delete(key);
    }
  };

  return ({ name, sha256 }) => {
    // One content is read in another way under another kind of name.
    const key = `${sha256}${documentExtensionOf(name)}`;
    const known = kept.get(key);
    const document = known ?? { map: makeMap(name, blobs.get(sha256)), tokens: 0 };
    // A Map keeps the order of insertion, so putting the entry in again makes it the newest.
    kept.delete(key);
    kept.set(key, document);
    if (known) return known.map;
    document.map.then(
      (map) => {
        // A failure code is a string and weighs nothing. It is kept like a map, while a rejected
        // promise is forgotten.
        document.tokens = typeof map === 'string' ? 0 : map.tokens;
        forgetOldest();
      },
      () => kept.delete(key),
    );
    return document.map;
  };
}

async function makeMap(name: string, bytes: Uint8Array): Promise<MapOrFailure> {
  const blocks = await blocksOf(name, bytes);
  if (blocks === null) return 'convert_failed';
  return 'refused' in blocks ? blocks.refused : inSteps(mapDocument(blocks));
}
