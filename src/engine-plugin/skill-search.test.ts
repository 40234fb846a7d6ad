/*
 * Checks the trimming of the skill list against a test server, looking at both the resulting texts
 * and the number of calls made. An answer that is no usable policy must leave every text as it
 * was.
 */
import { expect, it } from 'vitest';
import type { TestAnswer } from '../main/server/test-server.ts';
import { trimSkillsForSearch } from './skill-search.ts';
import { testHost } from './test-host.ts';

/**
 * The newline at the end goes together with a removed entry, so no blank line is left before the
 * closing tag.
 */
const skill = (name: string) => `<skill>\n  <name>${name}</name>\n  <description>…</description>\n</skill>\n`;
const system = [
  '<env>…</env>',
  `Skills:\n<available_skills>\n${skill('kept')}${skill('other')}</available_skills>\nRules`,
];

async function trimmed(answer: TestAnswer, texts = system) {
  const { host, calls } = await testHost({ answer: () => answer });
  // The texts are trimmed in place, so each test works on a copy of the shared list.
  const output = [...texts];
  await trimSkillsForSearch(host.settings, output);
  return { output, asked: calls.length };
}

it('keeps the named skills and points to the search for the others', async () => {
  const { output } = await trimmed({ body: { search: true, keep: ['kept'] } });
  expect(output).toEqual([
    system[0],
    `Skills:\n<available_skills>\n${skill('kept')}</available_skills>\nОстальные навыки ищи через search_tools.\nRules`,
  ]);
});

it.each([
  [{ body: { search: false, keep: ['kept'] } }],
  [{ body: { search: true } }],
  [{ status: 404 }],
  [{ body: 'no JSON' }],
])('leaves the list whole for the answer %o', async (answer) => {
  expect(await trimmed(answer)).toEqual({ output: system, asked: 1 });
});

// The count of 0 shows that the search for the list comes before the call.
it('asks nobody when there is no list', async () => {
  expect(await trimmed({}, ['Rules'])).toEqual({ output: ['Rules'], asked: 0 });
});
