/*
 * Checks what the schemas for models and routings accept, refuse and drop. A minimal seed is the
 * base, to which the full model adds a provider and a scope, and each case changes a member or
 * two.
 */
import { expect, test } from 'vitest';
import { modelCreateSchema, providerModelSeedSchema, upstreamRoutingSchema } from './models.ts';

const seed = { providerModelId: 'm-1', name: 'Модель' };
const model = { ...seed, providerId: 'p', scope: { kind: 'box' } };

test('a model names who it is for', () => {
  // The scope objects aren't strict, so the stray groupId is dropped instead of refused.
  const personal = modelCreateSchema.parse({ ...model, scope: { kind: 'personal', groupId: 'x' } });
  expect(personal.scope).toEqual({ kind: 'personal' });
  for (const scope of [undefined, {}, { kind: 'group' }, { kind: 'all' }]) {
    expect(modelCreateSchema.safeParse({ ...model, scope }).success).toBe(false);
  }
});

test('a ready-made model has none of the members that the organisation decides', () => {
  expect(providerModelSeedSchema.parse({ ...seed, contextWindow: 100_000_000, maxOutputTokens: null })).toBeTruthy();
  // The seed schema is strict, so a member it lacks is an error; 0 falls below the minimum of 1.
  for (const extra of [{ scope: { kind: 'box' } }, { acceptsPdf: true }, { contextWindow: 0 }]) {
    expect(providerModelSeedSchema.safeParse({ ...seed, ...extra }).success).toBe(false);
  }
});

test('a routing says something', () => {
  expect(upstreamRoutingSchema.parse({ ignore: ['slow'] })).toEqual({ ignore: ['slow'] });
  expect(upstreamRoutingSchema.safeParse({}).error?.issues[0]?.message).toBe(
    'routing must name a sort or an ignore list',
  );
  for (const routing of [{ ignore: [] }, { sort: 'price', extra: 1 }]) {
    expect(upstreamRoutingSchema.safeParse(routing).success).toBe(false);
  }
});
