/*
 * Checks the rules for connector slugs, service addresses and changes to tools. The latter two are
 * compared by their full list of messages, where an empty list means acceptance.
 */
import { expect, test } from 'vitest';
import { connectorConfigSchema, connectorSlugSchema, toolPatchSchema } from './connectors.ts';

test('a slug holds no hyphen, which ends it in the names of tools', () => {
  // The longest slug has 32 characters: one letter and 31 more.
  for (const slug of ['crm_main', 'a', 'a'.repeat(32)]) expect(connectorSlugSchema.safeParse(slug).success).toBe(true);
  // The case with a line break shows that the pattern must match to the very end.
  for (const slug of ['crm-main', 'Crm', '1c', '_a', '', 'a\n', 'a'.repeat(33)]) {
    expect(connectorSlugSchema.safeParse(slug).success).toBe(false);
  }
});

const NOT_ABSOLUTE = 'url must be an absolute http(s) address';
const CREDENTIALS = 'url must carry no credentials';

// Both address rules are checked independently, so the last case breaks two and gets two messages.
test.each([
  ['https://crm.example/mcp', []],
  ['http://10.0.0.7:8080', []],
  ['crm.example/mcp', [NOT_ABSOLUTE]],
  ['ftp://crm.example', [NOT_ABSOLUTE]],
  ['https://ivan@crm.example', [CREDENTIALS]],
  ['ftp://ivan:1@crm.example', [NOT_ABSOLUTE, CREDENTIALS]],
])('the address %j of a service', (url, messages) => {
  const { error } = connectorConfigSchema.safeParse({ url });
  expect(error?.issues.map(({ message }) => message) ?? []).toEqual(messages);
});

// Withdrawing approval needs no contentHash, granting it does; a contentHash alone changes nothing
// and is refused.
test.each([
  [{ alwaysAsk: false }, []],
  [{ approved: false }, []],
  [{ approved: true, group: 'read', contentHash: 'a' }, []],
  [{ contentHash: 'a' }, ['patch must change something']],
  [{ approved: true }, ['approving requires contentHash']],
  [{ group: 'write' }, ['choosing a group requires contentHash']],
])('the change %j of a tool', (patch, messages) => {
  const { error } = toolPatchSchema.safeParse(patch);
  expect(error?.issues.map(({ message }) => message) ?? []).toEqual(messages);
});
