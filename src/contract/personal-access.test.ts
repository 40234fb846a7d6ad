/*
 * Checks which personal fields may stand together, which headers may carry a person's value, and
 * which values are accepted. Small helpers build the destinations, and issuesOf reduces a refusal
 * to its messages, giving an empty list on success. The tables therefore pin both the wording and
 * the order of the messages.
 */
import { expect, test } from 'vitest';
import {
  type PersonalFieldDestination,
  personalAccessSchema,
  personalConnectInputSchema,
  personalFieldDestinationSchema,
} from './personal-access.ts';

const header = (name: string): PersonalFieldDestination => ({ kind: 'header', name });
const query = (name: string): PersonalFieldDestination => ({ kind: 'query', name });
const path = (name: string): PersonalFieldDestination => ({ kind: 'path', name });
const bearer: PersonalFieldDestination = { kind: 'bearer' };
const login: PersonalFieldDestination = { kind: 'basic', part: 'user' };
const password: PersonalFieldDestination = { kind: 'basic', part: 'password' };

const issuesOf = (fields: object[]) =>
  personalAccessSchema.safeParse({ fields }).error?.issues.map(({ message }) => message) ?? [];

// Header names clash regardless of case, query names don't: key and KEY pass together. The first
// use of a name is free and each repeat adds a message, so three equal query names give two. A
// lone Authorization header is fine; it clashes once bearer or basic is there as well.
test.each<[PersonalFieldDestination[], string[]]>([
  [[login, password, header('X-Api-Key'), query('key'), query('KEY'), path('team')], []],
  [[bearer, header('Authorization')], ['authorization is already taken']],
  [[login, password, header('authorization')], ['authorization is already taken']],
  [[header('Authorization')], []],
  [[header('X-Api-Key'), header('x-api-key')], ['header names must be unique']],
  [
    [query('key'), query('key'), query('key')],
    ['query names must be unique', 'query names must be unique'],
  ],
  [[path('team'), path('team')], ['path labels must be unique']],
  [[bearer, bearer], ['only one field can go to bearer']],
  [[login], ['basic needs both login and password']],
  [[login, login, password, password], ['basic takes one login and one password']],
  [[bearer, login, password], ['bearer and basic cannot both be used']],
])('values that go to %j', (destinations, messages) => {
  // The ids f0, f1 and so on differ, so no case here also gets the message about ids.
  const fields = destinations.map((destination, index) => ({
    id: `f${index}`,
    label: 'Ключ',
    secret: true,
    destination,
  }));
  expect(issuesOf(fields)).toEqual(messages);
});

test('two fields of one id are refused', () => {
  const field = { id: 'key', label: 'Ключ', secret: true };
  expect(
    issuesOf([
      { ...field, destination: header('a') },
      { ...field, destination: header('b') },
    ]),
  ).toEqual(['field ids must be unique']);
});

// HOST is caught because names are compared in lower case, and mcp- and proxy- are refused as
// prefixes. The last three fail on the pattern: without the m flag, $ doesn't match before a final
// line break.
test.each(['Cookie', 'HOST', 'mcp-session', 'Proxy-Authorization', 'X Key', 'X-Key\n', ''])(
  'the header %j carries no personal value',
  (name) => {
    expect(personalFieldDestinationSchema.safeParse(header(name)).success).toBe(false);
  },
);

test('a value can end neither its header nor its place in the record', () => {
  // Values are given as JSON text because JSON.parse makes __proto__ an own key, while an object
  // literal would set the prototype and leave no key to check.
  const accepts = (values: string) => personalConnectInputSchema.safeParse({ values: JSON.parse(values) }).success;
  expect(accepts('{"key":"пароль ~ 🙂"}')).toBe(true);
  for (const values of ['{"key":"a\\r\\nCookie: b"}', '{"key":"a\\u007f"}', '{"key":""}', '{"__proto__":"a"}', '[]']) {
    expect(accepts(values)).toBe(false);
  }
});
