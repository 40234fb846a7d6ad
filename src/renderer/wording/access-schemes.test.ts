import { expect, test } from 'vitest';
import { accessOf, addedField, field, probeFailureOf, sameAccess, targetOf } from './access-schemes.ts';

test('the fields of a scheme come back from the server as they were, whatever the order of their keys', () => {
  const fields = [
    field('login', ' Логин ', false, 'basic_user'),
    field('key', 'Ключ', true, 'header', ' X-Key '),
    field('token', 'Токен', true, 'bearer'),
  ];
  expect(addedField('query', [...fields.slice(1), field('field_3', '', true, 'query')])).toMatchObject({
    id: 'field_4',
    target: 'query',
    secret: true,
  });
  const access = accessOf('headers', fields)!;
  expect(access.fields.map(({ destination }) => targetOf(destination))).toEqual([
    { target: 'basic_user', name: '' },
    { target: 'header', name: 'X-Key' },
    { target: 'bearer', name: '' },
  ]);
  const turned = access.fields.map((each) => Object.fromEntries(Object.entries(each).reverse()) as typeof each);
  expect(sameAccess(access, { fields: turned })).toBe(true);
  expect(sameAccess(access, { fields: turned.toReversed() })).toBe(false);
  expect(accessOf('oauth', fields)).toBeNull();
});

test.each([
  [{}, null],
  [{ probe: { status: 'pending' } }, null],
  [{ probe: {} }, 'protocol_error'],
  [{ probe: { status: 'failed', error: 'unauthorized' } }, 'unauthorized'],
])('a trial that answers %j failed with %s', (body, failure) => {
  expect(probeFailureOf(body)).toBe(failure);
});
