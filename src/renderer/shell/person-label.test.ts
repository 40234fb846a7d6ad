import { expect, test } from 'vitest';
import { readIdentity, resolveUserLabel, userInitials } from './person-label.ts';

const ORIGIN = 'https://orvanta.example.org';

test.each([
  [{ name: 'анна ивановна петрова', email: 'a@b' }, 'анна ивановна петрова', 'АИ'],
  [{ name: '  ', email: 'anna.petrova+work@example.org' }, 'anna.petrova+work@example.org', 'AP'],
  [{ name: '«Ромашка» 7', email: null }, '«Ромашка» 7', 'Р'],
  [{ name: '', email: '42@example.org' }, '42@example.org', 'O'],
  [null, ORIGIN, 'O'],
])('the account of %j is called %s, for short %s', (user, label, initials) => {
  const identity = readIdentity({ user }, ORIGIN);
  expect([resolveUserLabel(identity), userInitials(identity)]).toEqual([label, initials]);
});
