/*
 * Tries out accounts over HTTP: creating and blocking people, the rules about owners, the limit on
 * wrong passwords, what survives on disk, and the example organisation. Each test opens its own
 * box. The functions from signIn send a request as one signed-in person and give status and body,
 * while enter signs in with an email and password through fetch, so a test can look at the headers
 * and at what the new token is worth.
 */
import { cpSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openTestBox } from '../open-test-box.ts';

/**
 * The spaces and capitals show that the box tidies the address. The password has exactly twelve
 * characters, the fewest that are accepted.
 */
const NEW = { email: ' Vera@Orvanta.test ', name: 'Вера Орлова', password: 'twelve chars' };
const ADMIN = '/api/auth/admin';

async function openPeople() {
  const { box, signIn } = await openTestBox();
  const [admin, owner] = await Promise.all([signIn('admin'), signIn('owner')]);
  // Fails with a TypeError when nobody has the address, since find then gives undefined.
  const idOf = async (email: string): Promise<string> => {
    const { users } = (await admin(`GET ${ADMIN}/list-users?limit=200`)).body;
    return users.find((user: { email: string }) => user.email === email).id;
  };
  const enter = async (email: string, password: string, origin = box.origin) => {
    const answer = await fetch(`${origin}/api/auth/sign-in/email`, {
      method: 'POST',
      body: JSON.stringify({ email, password }),
    });
    // After a refused sign-in the header is missing and this reads 'Bearer null', so `me` is of
    // use only after a successful one.
    const authorization = `Bearer ${answer.headers.get('set-auth-token')}`;
    // Asks again at each call, so a test can watch one token work at first and stop later.
    const me = async () => (await fetch(`${origin}/v1/me`, { headers: { authorization } })).status;
    return { status: answer.status, headers: answer.headers, me };
  };
  return { box, signIn, admin, owner, idOf, enter };
}

test('a new person signs in until they are blocked, and again when they are not', async () => {
  const { admin, enter, signIn } = await openPeople();
  // A member must be refused before anything is stored; otherwise the creation below would meet an
  // address already taken.
  expect((await (await signIn('member'))(`POST ${ADMIN}/create-user`, NEW)).status).toBe(403);
  const { user } = (await admin(`POST ${ADMIN}/create-user`, NEW)).body;
  expect(user).toMatchObject({ email: 'vera@orvanta.test', name: NEW.name, role: 'member', banned: false });
  expect((await admin(`POST ${ADMIN}/create-user`, NEW)).body).toEqual({
    code: 'USER_ALREADY_EXISTS_USE_ANOTHER_EMAIL',
  });

  const session = await enter('vera@orvanta.test', NEW.password);
  expect(await session.me()).toBe(200);
  await admin(`POST ${ADMIN}/ban-user`, { userId: user.id });
  // The password is right, so this is the 403 of a blocked person and not the 401 of a wrong
  // password.
  expect((await enter('vera@orvanta.test', NEW.password)).status).toBe(403);
  await admin(`POST ${ADMIN}/unban-user`, { userId: user.id });
  // Unblocking doesn't revive the earlier session: its row was deleted with the blocking, so a new
  // sign-in is needed.
  expect(await session.me()).toBe(401);
  expect((await enter('vera@orvanta.test', NEW.password)).status).toBe(200);
});

test('only an owner gives roles and touches owners, nobody blocks themselves, and one owner stays', async () => {
  const { admin, owner, idOf } = await openPeople();
  const [anna, adminId, ownerId] = await Promise.all(['anna', 'admin', 'owner'].map((n) => idOf(`${n}@orvanta.test`)));
  // The role is 'admin' unless given, so change(ownerId) asks to demote the owner.
  const change = (userId?: string, role = 'admin') => ({ userId, role });
  expect(await admin(`POST ${ADMIN}/set-role`, change(anna))).toEqual({
    status: 403,
    body: { code: 'YOU_ARE_NOT_ALLOWED_TO_CHANGE_USERS_ROLE' },
  });
  expect((await admin(`POST ${ADMIN}/ban-user`, { userId: ownerId })).status).toBe(403);
  // 14 characters are enough for the schema, so the refusal comes from the rule about owners.
  const password = { userId: ownerId, newPassword: 'taken over now' };
  expect((await admin(`POST ${ADMIN}/set-user-password`, password)).status).toBe(403);
  expect((await admin(`POST ${ADMIN}/ban-user`, { userId: adminId })).body).toEqual({
    code: 'YOU_CANNOT_BAN_YOURSELF',
  });
  // Refused because nobody else is an owner yet; the same request succeeds at the end of the test,
  // after a second owner has been named.
  expect((await owner(`POST ${ADMIN}/set-role`, change(ownerId))).body).toEqual({ error: 'last_owner' });
  expect((await owner(`POST ${ADMIN}/set-role`, change(anna, 'king'))).body).toEqual({
    code: 'YOU_ARE_NOT_ALLOWED_TO_SET_NON_EXISTENT_VALUE',
  });

  expect((await owner(`POST ${ADMIN}/set-role`, change(anna, 'owner'))).body.user.role).toBe('owner');
  expect((await owner(`POST ${ADMIN}/set-role`, change(ownerId))).body.user.role).toBe('admin');
});

test('after many wrong passwords even the right one has to wait', async () => {
  const { enter } = await openPeople();
  // One after another, these use up the ten attempts that an address has within a minute.
  for (let wrong = 0; wrong < 10; wrong += 1) expect((await enter('anna@orvanta.test', 'guess')).status).toBe(401);
  // The capital letter makes no difference, as attempts are counted under the lower-cased address.
  // This eleventh try is refused before its password is compared.
  const { status, headers } = await enter('Anna@orvanta.test', 'guess');
  expect(status).toBe(429);
  // The wait runs from the first of the ten tries, so this holds as long as they take less than
  // about ten seconds together.
  expect(Number(headers.get('x-retry-after'))).toBeGreaterThan(50);
  // Attempts are counted per address, so another one still gets the ordinary 401.
  expect((await enter('vera@orvanta.test', 'guess')).status).toBe(401);
});

test('what was answered outlasts a box that ends at once, and a changed password is printed no more', async () => {
  const data = mkdtempSync(join(tmpdir(), 'orvanta-box-'));
  const { signIn } = await openTestBox({ data });
  const admin = await signIn('admin');
  const [anna] = (await admin(`GET ${ADMIN}/list-users`)).body.users;
  await admin(`POST ${ADMIN}/set-user-password`, { userId: anna.id, newPassword: 'known to Anna' });

  const left = mkdtempSync(join(tmpdir(), 'orvanta-box-'));
  // Copied while the first box is still open, which gives the files as a box that ended without
  // closing would leave them. The new password must already be in them.
  cpSync(data, left, { recursive: true });
  const { box, accounts } = await openTestBox({ data: left, port: 0 });
  // The account whose password was changed is no longer among those listed with their passwords.
  expect(accounts.map(({ role }) => role)).toEqual(['admin', 'owner']);
  const answer = await fetch(`${box.origin}/api/auth/sign-in/email`, {
    method: 'POST',
    body: JSON.stringify({ email: anna.email, password: 'known to Anna' }),
  });
  expect(answer.status).toBe(200);
});

test('with examples somebody can sign in who manages a group and nothing else', async () => {
  const { signIn } = await openTestBox({ examples: true, manyPeople: 250 });
  const [manager, admin] = await Promise.all([signIn('manager'), signIn('admin')]);
  const { user, groups } = (await manager('GET /v1/me')).body;
  expect([user.role, groups[0]]).toMatchObject(['member', { name: 'Маркетинг', level: 'manager' }]);
  expect((await manager(`GET ${ADMIN}/list-users`)).status).toBe(403);
  // The total counts all the rows, whatever the limit, so it says 250 although no more than 200
  // are listed.
  expect((await admin(`GET ${ADMIN}/list-users?limit=200`)).body).toMatchObject({ total: 250 });
});
