/*
 * Drives the skill routes through a test box, signed in as an administrator and as a member, and
 * checks what each of them sees after the other has acted. Every test opens a box of its own, but
 * within a test the requests build on one another, so their order matters. Together they cover
 * shadowing, groups with grants and moves, archive import, and personal switches.
 */
import { zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { skillBundleViewHashMatches } from '../../../src/contract/skill-bundle.ts';
import { type AnyJson, openTestBox } from '../open-test-box.ts';

/**
 * The smallest text that passes as a skill: front matter with a name and a description, then a
 * body. A different `text` tells two skills of one name apart.
 */
const skillMd = (name: string, text = 'Текст') => `---\nname: ${name}\ndescription: Описание\n---\n${text}\n`;
const upload = (name: string, more: object = {}) => ({ skillMd: skillMd(name), references: [], ...more });
const BOX = { kind: 'box' };
const PERSONAL = { kind: 'personal' };

const names = ({ body }: { body: AnyJson }) => body.skills.map(({ name }: { name: string }) => name);

test('what an administrator uploads is on everybody’s shelf, and a copy of one’s own works in its place', async () => {
  const { signIn } = await openTestBox();
  const [admin, anna] = [await signIn('admin'), await signIn('member')];
  // One text file with a non-ASCII path and one base64 file, so both forms of a reference make the
  // round trip.
  const references = [
    { path: 'b/таблица.csv', content: 'а;б' },
    { path: 'B.png', content: 'AAEC', encoding: 'base64' },
  ];
  const shared = await admin('POST /v1/admin/skills', { ...upload('letter'), references, scope: BOX });
  expect(shared).toMatchObject({ status: 201, body: { name: 'letter', description: 'Описание', scope: BOX } });
  const { body: bundle } = await anna('GET /v1/skills/letter/bundle');
  // `arrayContaining` leaves the order of the references open.
  expect(bundle).toMatchObject({
    name: 'letter',
    skillMd: skillMd('letter'),
    references: expect.arrayContaining(references),
  });
  // The hash is worked out again from what the client received, so the view must carry the same
  // content as was stored.
  expect(await skillBundleViewHashMatches(bundle)).toBe(true);

  const copy = { skillMd: skillMd('letter', 'Моё'), references: [], scope: PERSONAL };
  expect((await anna('POST /v1/admin/skills', copy)).status).toBe(201);
  // The same name on the same shelf is replaced, hence 200 after the 201; the box's skill of that
  // name is in another scope and does not count.
  expect((await anna('POST /v1/admin/skills', copy)).status).toBe(200);
  // An outright `replace: false` turns the same upload into a conflict.
  const refused = await anna('POST /v1/admin/skills', { ...copy, replace: false });
  expect(refused).toMatchObject({ status: 409, body: { error: 'names_taken', details: { skills: ['letter'] } } });

  // The person's own list keeps the hidden skill and marks it as shadowed, while `GET /v1/skills`
  // below gives only the one that works.
  const { skills } = (await anna('GET /v1/me/skills')).body;
  expect(skills).toMatchObject([
    { id: shared.body.id, scopeKey: 'box', mine: false, shadowed: true, author: { name: 'Павел Лебедев' } },
    { scopeKey: 'personal', mine: true, shadowed: false },
  ]);
  expect((await anna('GET /v1/skills')).body.skills).toMatchObject([{ id: skills[1].id }]);
  // By name the nearest skill answers, but the box's can still be reached by its id. The
  // administrator gets 404 for the member's personal skill, even with the right id.
  expect((await anna('GET /v1/skills/letter/bundle')).body.skillMd).toContain('Моё');
  expect((await anna(`GET /v1/skills/by-id/${shared.body.id}/bundle`)).body.skillMd).toBe(skillMd('letter'));
  expect((await admin(`GET /v1/skills/by-id/${skills[1].id}/bundle`)).status).toBe(404);

  // Once disabled, the box's skill leaves the member's list, so the one `letter` that remains is
  // their own.
  await admin(`PATCH /v1/admin/skills/${shared.body.id}`, { enabled: false });
  expect(names(await anna('GET /v1/me/skills'))).toEqual(['letter']);
});

test('a group’s skill is for its people, and for those whom it is given to until it moves', async () => {
  const { signIn } = await openTestBox();
  const [admin, anna] = [await signIn('admin'), await signIn('member')];
  const { user } = (await anna('GET /v1/me')).body;
  const { id: groupId } = (await admin('POST /v1/admin/groups', { name: 'Право' })).body;
  const scope = { kind: 'group', groupId };
  expect(await anna('POST /v1/admin/skills', upload('contract', { scope }))).toMatchObject({ status: 403 });
  const folder = (await admin('POST /v1/admin/skill-folders', { name: 'Договоры', scope })).body;
  const { id } = (await admin('POST /v1/admin/skills', upload('contract', { scope, folderId: folder.id }))).body;
  // The member is not in the group yet, so the upload there does not show.
  expect(names(await anna('GET /v1/skills'))).toEqual([]);

  const grants = `/v1/admin/skills/${id}/grants`;
  const managing: [string, object?][] = [
    [`GET ${grants}`],
    [`POST ${grants}`, { subjectUserId: user.id }],
    [`PATCH /v1/admin/skills/${id}`, { enabled: false }],
    [`DELETE /v1/admin/skills/${id}`],
    [`DELETE /v1/admin/skill-folders/${folder.id}?withSkills=true`],
  ];
  // The route is compared along with the status so that a failure shows which request it was.
  for (const [route, body] of managing) expect([route, (await anna(route, body)).status]).toEqual([route, 403]);
  expect((await admin(`POST ${grants}`, {})).body).toEqual({ error: 'exactly_one_subject' });
  // A grant shows the skill to someone outside the group, with the group's name and folder.
  await admin(`POST ${grants}`, { subjectUserId: user.id });
  expect((await anna('GET /v1/me/skills')).body.skills).toMatchObject([
    { name: 'contract', scopeKey: `group:${groupId}`, scopeName: 'Право', folder: { name: 'Договоры' } },
  ]);
  // Asked before the move, this tells how many skills and grants it would touch.
  expect((await admin(`GET /v1/admin/skill-folders/${folder.id}/scope`)).body).toEqual({ skills: 1, grants: 1 });

  // Puts a second `contract` in the box, so that moving the folder there runs into a taken name.
  await admin('POST /v1/admin/skills', upload('contract', { scope: BOX }));
  const toEverybody = () => admin(`PUT /v1/admin/skill-folders/${folder.id}/scope`, { scope: BOX });
  expect((await toEverybody()).body).toEqual({ error: 'skill_names_taken', details: { skills: ['contract'] } });
  await admin(`PUT /v1/admin/groups/${groupId}/members`, { userId: user.id, level: 'manager' });
  expect((await anna('POST /v1/admin/skills', upload('claim', { scope }))).status).toBe(201);
  // As a manager the member sees the group's two skills here, but not the box's `contract`, which
  // they may not manage.
  expect(names(await anna('GET /v1/admin/skills'))).toEqual(['contract', 'claim']);

  // The second entry on the shelf is the box's `contract`; deleting it frees the name, and the
  // same move then succeeds.
  const [, shared] = (await anna('GET /v1/me/skills')).body.skills;
  await admin(`DELETE /v1/admin/skills/${shared.id}`);
  expect((await toEverybody()).status).toBe(200);
  // The move has ended the grants.
  expect((await admin(`GET ${grants}`)).body).toEqual({ grants: [] });
  // A folder that still holds a skill is not deleted without `withSkills=true`. `claim` was
  // uploaded without a folder, so it outlives the deletion.
  expect((await admin(`DELETE /v1/admin/skill-folders/${folder.id}`)).body).toMatchObject({ details: { skills: 1 } });
  await admin(`DELETE /v1/admin/skill-folders/${folder.id}?withSkills=true`);
  expect(names(await anna('GET /v1/skills'))).toEqual(['claim']);
});

test('an archive arrives whole or not at all', async () => {
  const { signIn } = await openTestBox();
  const [admin, anna] = [await signIn('admin'), await signIn('member')];
  const bytes = (text: string) => Buffer.from(text);
  // Two skills, one nested in the other and with a lower-case file name, plus a byte order mark, a
  // hidden folder and a file that belongs to neither skill.
  const archive = {
    'набор/a/SKILL.md': bytes(`\uFEFF${skillMd('a')}`),
    'набор/a/данные/x.txt': bytes('x'),
    'набор/a/nested/skill.md': bytes(skillMd('b')),
    'набор/.git/HEAD': bytes('ref'),
    'набор/README.md': bytes('r'),
  };
  const send = (files: Record<string, Uint8Array>, query = 'area=box&folder=Набор') =>
    admin(`POST /v1/admin/skills/archive?${query}`, zipSync(files));

  const refusals: [Promise<unknown>, object][] = [
    [admin('POST /v1/admin/skills/archive?area=box', bytes('PK')), { error: 'not_an_archive' }],
    [send({}), { error: 'empty_archive' }],
    [send({ 'README.md': bytes('r') }), { error: 'no_skills_in_archive' }],
    [send(archive, 'area=box'), { error: 'folder_required' }],
    [
      send({
        ...archive,
        'c/SKILL.md': bytes('Без шапки'),
        'd/SKILL.md': bytes(skillMd('a')),
        'e/SKILL.md': Buffer.from([0xff]),
      }),
      {
        error: 'invalid_archive',
        details: {
          rejected: [
            { at: 'c/SKILL.md', code: 'no_front_matter' },
            { at: 'd/SKILL.md', code: 'skill_name_duplicate', name: 'a', file: 'набор/a/SKILL.md' },
            { at: 'e/SKILL.md', code: 'skill_not_utf8' },
          ],
        },
      },
    ],
  ];
  for (const [refusal, body] of refusals) expect(await refusal).toMatchObject({ status: 400, body });
  // The good skills `a` and `b` were in the refused archive too, yet neither was saved.
  expect(names(await anna('GET /v1/skills'))).toEqual([]);

  expect(names(await send(archive))).toEqual(['a', 'b']);
  // The nested skill's file is not among the references of `a`, and the path is relative to its
  // folder.
  expect((await anna('GET /v1/skills/a/bundle')).body.references).toEqual([{ path: 'данные/x.txt', content: 'x' }]);
  expect((await anna('GET /v1/me/skills')).body.skills[0].folder.name).toBe('Набор');
  // Sent again, the archive is refused unless it says `replace=true`; the replacing import then
  // reuses the folder, so there is still one.
  expect((await send(archive)).body).toMatchObject({ error: 'names_taken', details: { skills: ['a', 'b'] } });
  expect((await send(archive, 'area=box&folder=Набор&replace=true')).status).toBe(201);
  expect((await anna('GET /v1/skill-folders')).body.folders).toHaveLength(1);
});

test('each person’s switched-off skills are their own', async () => {
  const { signIn } = await openTestBox();
  const [admin, anna] = [await signIn('admin'), await signIn('member')];
  // The repeated `b` is dropped and the order of first mention kept.
  expect((await anna('PUT /v1/me/skill-prefs', { disabled: ['b', 'a', 'b'] })).body).toEqual({ disabled: ['b', 'a'] });
  expect((await anna('GET /v1/me/skill-prefs')).body).toEqual({ disabled: ['b', 'a'] });
  expect((await admin('GET /v1/me/skill-prefs')).body).toEqual({ disabled: [] });
});
