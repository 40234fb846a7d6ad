/*
 * Follows one box through adding, refusing, moving and granting models, and checks after the steps
 * what a member then sees. The steps build on each other: the refusals need the voice model to be
 * stored as the default already, and the grant at the end needs the practice model to have left
 * the shared scope.
 */
import { expect, test } from 'vitest';
import { openTestBox } from '../open-test-box.ts';

const NEW = { providerId: 'practice', name: 'Новая', scope: { kind: 'box' } };

test('people see the models that administrators give them', async () => {
  const { signIn } = await openTestBox();
  const [admin, anna] = [await signIn('admin'), await signIn('member')];
  const seen = async (query = '') =>
    (await anna(`GET /v1/models${query}`)).body.models.map(({ id }: { id: string }) => id);
  expect(await seen()).toEqual(['practice']);
  expect(await seen('?kind=transcription')).toEqual([]);

  const add = (model: object) => admin('POST /v1/admin/models', { ...NEW, ...model });
  const { id: groupId } = (await admin('POST /v1/admin/groups', { name: 'Право' })).body;
  const voice = (await add({ providerModelId: 'voice', kind: 'transcription', isDefault: true })).body;
  expect(await seen('?kind=transcription')).toEqual([voice.id]);
  // Each model is turned down, so the id 'a' stays free for the next case. The first has another
  // kind than the stored voice model and is still a duplicate, as only the provider and its model
  // id are compared.
  const refusals: [object, string][] = [
    [{ providerModelId: 'voice' }, 'duplicate_provider_model'],
    [{ providerModelId: 'a', providerId: 'gone' }, 'unknown_provider'],
    [{ providerModelId: 'a', isDefault: true }, 'default_unsupported_for_kind'],
    [{ providerModelId: 'a', isDefault: true, kind: 'transcription' }, 'default_model_conflict'],
    [{ providerModelId: 'a', acceptsPdf: true, kind: 'transcription' }, 'capability_not_applicable'],
  ];
  for (const [model, error] of refusals) expect((await add(model)).body).toEqual({ error });
  const move = (id: string) => admin(`PUT /v1/admin/models/${id}/scope`, { scope: { kind: 'group', groupId } });
  expect((await move(voice.id)).body).toEqual({ error: 'default_model_must_be_shared' });

  // Null is a value of its own in a patch: it clears the stored window of 128,000 tokens.
  await admin('PATCH /v1/admin/models/practice', { contextWindow: null, maxOutputTokens: 500 });
  expect((await anna('GET /v1/models')).body.models).toMatchObject([{ contextWindow: null, maxOutputTokens: 500 }]);
  expect((await move('practice')).status).toBe(200);
  // The member isn't in the new group, so the move takes the model away until the grant below.
  expect(await seen()).toEqual([]);

  const { user } = (await anna('GET /v1/me')).body;
  await admin('POST /v1/admin/models/practice/grants', { subjectUserId: user.id });
  // It is there already, so whoever has it keeps it.
  await move('practice');
  expect(await seen()).toEqual(['practice']);
});
