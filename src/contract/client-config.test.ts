/*
 * Checks that the server's configuration stays readable when newer fields are absent or malformed,
 * and which client versions count as able to search.
 */
import { expect, test } from 'vitest';
import { clientConfigSchema, clientSupportsSearch } from './client-config.ts';

const oldest = { dsn: '', telemetryEnabled: false, environment: 'prod', release: '1.2.0' };

test('an answer of a server older than a field is read with the field switched off', () => {
  expect(clientConfigSchema.parse(oldest)).toEqual({
    ...oldest,
    acceptedDocumentMimes: [],
    failureReporterEnabled: false,
    dynamicToolSearch: false,
  });
  // A field without a default stays required.
  expect(clientConfigSchema.safeParse({ ...oldest, release: undefined }).success).toBe(false);
});

// Unreadable entries are dropped one by one, and the second spelling of the PDF type merges with
// the first; a value that is no list reads as empty.
test.each([
  [
    ['application/pdf', 'APPLICATION/PDF; q=1', 7, 'bad type', 'text/csv'],
    ['application/pdf', 'text/csv'],
  ],
  ['application/pdf', []],
  [null, []],
])('document types that cannot be read are left out: %j', (acceptedDocumentMimes, read) => {
  expect(clientConfigSchema.parse({ ...oldest, acceptedDocumentMimes }).acceptedDocumentMimes).toEqual(read);
});

// Parts compare as numbers: 100 exceeds 28, though as text it would sort lower.
test.each([
  ['0.28.0', true],
  [' 0.28.0-beta.1', true],
  ['0.100.0', true],
  ['1.0.0', true],
  ['0.27.9', false],
  ['0.28', false],
  ['v0.28.0', false],
  [undefined, false],
])('version %s takes part in the search for skills: %s', (version, supported) => {
  expect(clientSupportsSearch(version)).toBe(supported);
});
