/*
 * Checks scrubbing from single strings up to nested values, events and breadcrumbs. All but one of
 * the tests use the same list of secrets, built by `telemetrySecrets` from a token and a password,
 * so they also cover the encoded forms it adds.
 */
import { expect, test } from 'vitest';
import { scrubBreadcrumb, scrubDeep, scrubEvent, scrubString, telemetrySecrets } from './scrub.ts';

/**
 * The slash, the plus and the non-ASCII letter show that secrets are matched as plain text and
 * encoded as UTF-8.
 */
const PASSWORD = 'p4ss/wörd+';
const TOKEN = 'session-token-1';
const secrets = telemetrySecrets({ sessionToken: () => TOKEN, enginePassword: () => PASSWORD });
const encoded = (text: string) => Buffer.from(text).toString('base64');

test.each([
  ['the token', `got ${TOKEN}, again ${TOKEN}`, 'got [redacted], again [redacted]'],
  ['the password as it is sent', `x ${encoded(`opencode:${PASSWORD}`)} y`, 'x [redacted] y'],
  ['the password encoded alone', `x ${encoded(PASSWORD)} y`, 'x [redacted] y'],
  ['any bearer credential', 'bearer  abc.def next', '[redacted] next'],
  ['a short basic credential', '{"Authorization": "Basic YTpi"}', '{"Authorization": "Basic [redacted]"}'],
  ['a long one without its header', `sent Basic ${'A'.repeat(22)}==`, 'sent [redacted]'],
  ['a model key', 'key sk-abc_DEF-123 used', 'key [redacted] used'],
  ['nothing else', 'Basic training of sk-short', 'Basic training of sk-short'],
])('takes out %s', (_, text, clean) => {
  // `hit` must be false for the last row: "training" is under the 20 characters the Basic pattern
  // needs, "short" under the 8 after `sk-`.
  expect(scrubString(text, secrets)).toEqual({ value: clean, hit: text !== clean });
});

test('leaves nothing of a secret that begins with another one', () => {
  // Taking `abc` out first would leave `[redacted]def`. The empty secret has to be dropped, or
  // `replaceAll` would match between all characters.
  expect(scrubString('abcdef', ['abc', '', 'abcdef']).value).toBe('[redacted]');
});

test('reaches keys, lists, errors and what knows its own text, and ends in a circle', () => {
  const value: Record<string, unknown> = {
    [`key ${TOKEN}`]: [{ deep: TOKEN }],
    error: new Error(`no ${TOKEN}`),
    url: new URL(`https://box.example/${TOKEN}`),
    count: 3,
  };
  // Makes the value contain itself; the walk must cut this with `[circular]` or it would never
  // end.
  value.self = value;
  const { value: clean, hit } = scrubDeep(value, secrets);
  expect(hit).toBe(true);
  expect(JSON.stringify(clean)).not.toContain(TOKEN);
  expect(clean).toMatchObject({
    'key [redacted]': [{ deep: '[redacted]' }],
    error: { message: 'no [redacted]' },
    url: 'https://box.example/[redacted]',
    count: 3,
    self: '[circular]',
  });
});

test('an event with a leak says so; the person in it keeps a name that looks like a key', () => {
  // The id fits the `sk-` pattern but survives, because only known secrets are taken out of
  // `user`; the token in the email still goes.
  const user = { id: 'sk-olga-petrova', email: `${TOKEN}@example.ru` };
  expect(scrubEvent({ user, extra: { a: { b: TOKEN } }, tags: { role: 'admin' } }, secrets)).toEqual({
    value: {
      user: { id: 'sk-olga-petrova', email: '[redacted]@example.ru' },
      extra: { a: { b: '[redacted]' } },
      tags: { role: 'admin', log_scrub_leak: 'true' },
    },
    hit: true,
  });
  // Without a hit no `log_scrub_leak` tag is added.
  expect(scrubEvent({ tags: { role: 'admin' } }, secrets)).toEqual({ value: { tags: { role: 'admin' } }, hit: false });
});

test('a breadcrumb keeps where a request went, not what it carried', () => {
  // `message` and `body` hold no secret: they vanish because they aren't on the lists of kept
  // fields.
  const crumb = {
    category: 'http',
    message: 'secret words',
    data: { url: `https://box.example/${TOKEN}`, status_code: 200, body: 'secret words' },
  };
  expect(scrubBreadcrumb(crumb, secrets)).toEqual({
    category: 'http',
    data: { url: 'https://box.example/[redacted]', status_code: 200 },
  });
});
