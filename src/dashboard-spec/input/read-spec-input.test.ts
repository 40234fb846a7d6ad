import { expect, test } from 'vitest';
import { dashboardOfCall, readJsonField, readSpecInput } from './read-spec-input.ts';

test('a dashboard is read from a record or its text, and tells what was mended', () => {
  const spec = { version: '2', title: 'Д' };
  const version = 'version: was the text "2"; read it as the number 2';
  const value = { version: 2, title: 'Д' };
  expect(readSpecInput(spec)).toEqual({ ok: true, value, repaired: [version], cut: false });
  expect(spec.version).toBe('2');
  expect(readSpecInput('{"version": "2", "title": "Д",}')).toEqual({
    ok: true,
    value,
    repaired: [
      'the spec was a JSON string; parsed it',
      'spec: removed a trailing comma before a closing bracket',
      version,
    ],
    cut: false,
  });
  expect(readSpecInput('{"version": 2, "title": "Д')).toMatchObject({ value: { version: 2 }, cut: true });
  expect(readSpecInput(null)).toEqual({ ok: true, value: null, repaired: [], cut: false });
});

test('a text that can’t be read is asked for as what it should be', () => {
  expect(readSpecInput('Вот')).toMatchObject({
    reason: expect.stringMatching(/^the spec is a string but not valid JSON \(.+\); send it as a JSON object$/),
  });
  const asked = (field: string) => expect.stringMatching(new RegExp(`^${field}: .+; send ${field} as a JSON `));
  expect(readJsonField('slices', 'a')).toEqual({ ok: false, reason: asked('slices') });
  expect(readJsonField('slices', 'a')).toMatchObject({ reason: expect.stringContaining('JSON object, not as') });
  expect(readJsonField('blocks', 'a')).toMatchObject({ reason: expect.stringContaining('JSON array, not as') });
  expect(readJsonField('rows', '[1,]')).toEqual({
    ok: true,
    value: [1],
    repaired: ['rows was a JSON string; parsed it', 'rows: removed a trailing comma before a closing bracket'],
    cut: false,
  });
});

test.each([
  [{ artifactId: 'abc', spec: { title: 'Sales' } }, 'id:abc'],
  [{ artifactId: '', spec: '{"title":" Sales "}' }, 'new:Sales'],
  [{ spec: '{"title":" Sales ","blocks":[{"id"' }, 'new:Sales'],
  [{ spec: { title: 3 } }, 'new:'],
  [{ spec: '{"title"' }, 'new:'],
  [{}, 'new:'],
])('a call with %j is about the dashboard %j', (args, dashboard) => {
  expect(dashboardOfCall(args)).toBe(dashboard);
});
