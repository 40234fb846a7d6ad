/*
 * Feeds prepared replies to the catalog reader and checks that it gives either models or a refusal
 * with the right sentence. The replies are made in memory and handed over by a function, so no
 * server takes part.
 */
import { expect, test } from 'vitest';
import { readCatalogModels } from './catalog.ts';

const answered = (status: number, body: unknown = null) => ({ outcome: 'response', status, body }) as const;

test('reads a model in spite of junk in its token counts', async () => {
  // A contextWindow of 0 is no usable count: the model stays and only that member is missing from
  // the result. The unknown `extra` is dropped too.
  const row = { id: 'a', name: 'A', reasoning: true, contextWindow: 0, maxOutputTokens: 8000, extra: 1 };
  const bare = { id: 'b', name: 'B' };
  expect(await readCatalogModels(async () => answered(200, { models: [row, bare] }))).toEqual({
    ok: true,
    value: [
      {
        id: 'a',
        name: 'A',
        description: null,
        acceptsImage: false,
        acceptsPdf: false,
        capabilitiesVerifiedAt: null,
        reasoning: true,
        maxOutputTokens: 8000,
      },
      expect.objectContaining(bare),
    ],
  });
});

// In the last case one row with an empty id costs the whole catalog, unlike a bad token count.
test.each([
  [{ outcome: 'unreachable' }, 'Model catalog is unreachable; the box did not answer'],
  [{ outcome: 'no_session' }, 'Model catalog needs a session; sign in before starting the engine'],
  [answered(401), 'Model catalog rejected the session; sign in again'],
  [answered(500), 'Model catalog answered with status 500'],
  [answered(200, { models: [{ id: '', name: 'A' }] }), 'Model catalog answered with an unexpected shape'],
] as const)('says why there is no catalog: %o', async (reply, reason) => {
  expect(await readCatalogModels(async () => reply)).toEqual({ ok: false, reason });
});
