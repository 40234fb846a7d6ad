/*
 * Checks how the server's answer becomes a person, and what that person is then called in full and
 * in initials. The accounts in the table step down from a name to an email to the server's origin.
 */
import { expect, test } from 'vitest';
import { readPerson, resolveUserLabel, userInitials } from './person.ts';

const ORIGIN = 'https://orvanta.example.org';

// Digits and quotation marks give no initials, so «Ромашка» 7 yields one letter. The account 42
// has no letter at all, so its initial comes from the host, though its label is still the email.
test.each([
  [{ name: 'анна ивановна петрова', email: 'a@b' }, 'анна ивановна петрова', 'АИ'],
  [{ name: '  ', email: 'anna.petrova+work@example.org' }, 'anna.petrova+work@example.org', 'AP'],
  [{ name: '«Ромашка» 7', email: null }, '«Ромашка» 7', 'Р'],
  [{ name: '', email: '42@example.org' }, '42@example.org', 'O'],
  [null, ORIGIN, 'O'],
])('the account of %j is called %s, for short %s', (user, label, initials) => {
  const identity = { ...readPerson({ user }), origin: ORIGIN };
  expect([resolveUserLabel(identity), userInitials(identity)]).toEqual([label, initials]);
});

test('a person manages the departments that the server says so of', () => {
  const groups = [
    { id: '1', name: 'Продажи', level: 'manager' },
    { id: '2', name: 'Склад', level: 'owner' },
    { id: '3' },
  ];
  // The role given here isn't one that is recognised, so it reads as null. The third department
  // has no name and is dropped.
  const { role, ownGroups } = readPerson({ user: { role: 'root' }, groups });
  expect(role).toBeNull();
  expect(ownGroups.map(({ name, manages }) => [name, manages])).toEqual([
    ['Продажи', true],
    ['Склад', false],
  ]);
});
