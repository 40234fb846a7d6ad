/*
 * Checks that a blob made of many pieces holds the same JSON as a plain JSON.stringify.
 */
import { expect, test } from 'vitest';
import { jsonBlob } from './json-blob.ts';

test('a long record is written as JSON writes it', async () => {
  // Cut anywhere, some piece ends within a character or an escape.
  const long = '"Ответ" 👩‍💻\\\n'.repeat(9001);
  const record = {
    empty: [],
    single: { text: long, absent: undefined, nothing: null },
    list: [{ url: `x${long}`, deep: [{ text: `xy${long}` }, long.slice(0, 40)] }, 1.5, 'a"b'],
  };
  const blob = await jsonBlob(record);
  const sent = await new Response(blob.stream()).text();
  expect(JSON.parse(sent)).toEqual(JSON.parse(JSON.stringify(record)));
  // The size comes from the parts given to Blob, the text from the overridden stream, so both must
  // agree.
  expect(Buffer.byteLength(sent)).toBe(blob.size);
});
