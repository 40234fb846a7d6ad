/*
 * Feeds `verifyWrittenConfig` altered copies of one generated config and checks both which member
 * it names and that secrets stay out of the answer.
 */
import { expect, test } from 'vitest';
import { GATEWAY_SECRET, PLUGIN_SECRET, testConfig } from './test-config.ts';
import { verifyWrittenConfig } from './verify-written-config.ts';

const config = testConfig();
const text = JSON.stringify(config, null, 2);
const { $schema, share, ...rest } = config;

// White space and the order of the outermost members may change without a mismatch.
test.each([
  ['as it was written', text],
  ['written in one line', JSON.stringify(config)],
  ['in another order', JSON.stringify({ ...rest, share, $schema })],
])('takes a file that is %s', (_, onDisk) => {
  expect(verifyWrittenConfig(onDisk, config, [])).toEqual([]);
});

// Without its first brace the text no longer parses, whereas the 50,000 nested arrays do parse and
// must be caught by the check of depth. The last row uses a secret as a member's name too, so the
// key has to be redacted as well.
test.each([
  [text.slice(1), 'config', 'the generated config', 'unparseable JSON'],
  ['["a"]', 'config', 'an object', '["a"]'],
  [`{"share":${'['.repeat(50_000)}${']'.repeat(50_000)}}`, 'config', 'an object', '"<nested too deeply>"'],
  [text.replace('"disabled"', '"auto"'), 'share', '"disabled"', '"auto"'],
  [text.replace(GATEWAY_SECRET, 'other'), 'mcp', 'the generated value', 'a different one'],
  [JSON.stringify({ ...config, [PLUGIN_SECRET]: PLUGIN_SECRET }), '<redacted>', 'undefined', '"<redacted>"'],
])('tells what is wrong with a changed file and no secret (%#)', (onDisk, key, expected, actual) => {
  expect(verifyWrittenConfig(onDisk, config, [PLUGIN_SECRET])).toEqual([{ key, expected, actual }]);
});

test('notices another order of patterns, of which the last counts', () => {
  // Same patterns and same actions, only reversed.
  const edit = Object.fromEntries(Object.entries(config.permission.edit!).reverse());
  const onDisk = JSON.stringify({ ...config, permission: { ...config.permission, edit } });
  expect(verifyWrittenConfig(onDisk, config, [])).toMatchObject([{ key: 'permission' }]);
});
