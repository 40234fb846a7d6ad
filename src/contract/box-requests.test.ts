/*
 * Checks the two guards on request addresses: resolveServerUrl compares whole origins after
 * parsing, and pathSegment encodes an id before it is joined into the path that resolveServerUrl
 * receives.
 */
import { expect, test } from 'vitest';
import { pathSegment, resolveServerUrl } from './box-requests.ts';

test('a path stays on the configured server', () => {
  expect(resolveServerUrl('https://box.example/x', '/v1/files')).toBe('https://box.example/v1/files');
  expect(resolveServerUrl('http://127.0.0.1:8080', '/v1/files?q=%2F')).toBe('http://127.0.0.1:8080/v1/files?q=%2F');
});

// The URL parser reads backslashes as slashes here, so the third row names another host; the
// fourth differs only in its scheme, which is part of the origin.
test.each([
  '//evil.example/v1',
  'https://evil.example/',
  '\\\\evil.example/v1',
  'http://box.example/v1',
  'file:///etc',
])('an address elsewhere is refused: %s', (path) => {
  expect(() => resolveServerUrl('https://box.example/x', path)).toThrow(
    /^Refusing to reach .*: only the configured server origin https:\/\/box\.example is allowed$/,
  );
});

test('no id leads a request to another route', () => {
  for (const id of ['', '.', '..']) expect(() => pathSegment(id)).toThrow('path segment');
  for (const id of ['../admin', '%2e%2e', '...', 'a/b?c#d', 'ses_1']) {
    const url = resolveServerUrl('https://box.example', `/v1/threads/${pathSegment(id)}/kernel`);
    // The split gives "https:", "" and the host first, so slice(3) starts at the path. "%2e%2e"
    // must arrive as "%252e%252e", because the parser takes the singly encoded form for "..".
    expect(url.split('/').slice(3)).toEqual(['v1', 'threads', encodeURIComponent(id), 'kernel']);
  }
});
