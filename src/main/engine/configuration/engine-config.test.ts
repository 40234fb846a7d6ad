/*
 * Pins down what the rendered configuration forbids, leaves out and tells the assistant, how
 * models are described, and which changes to a model matter to a running engine. Cases about the
 * whole configuration go through `testConfig` and override just the inputs they are about.
 */
import { expect, test } from 'vitest';
import { readCallChainTimeout } from './engine-config.ts';
import { renderEngineModels, sameModelInputs } from './engine-models.ts';
import { catalogModel, testConfig } from './test-config.ts';

test('keeps the agent in bounds', () => {
  const { permission, agent, mcp, plugin } = testConfig();
  const secretFiles = [
    ['*orvanta-opencode.json', 'deny'],
    ['*orvanta-token-plugin.js', 'deny'],
    ['*orvanta-browser-plugin.js', 'deny'],
  ];
  // The last pattern that fits counts, so the order is part of the meaning.
  expect(Object.entries(permission.read!)).toEqual(secretFiles);
  // Compared as entries because `toEqual` on two objects ignores the order of their keys. With '*'
  // last, the secret files would be asked about instead of denied.
  expect(Object.entries(permission.edit!)).toEqual([['*', 'ask'], ...secretFiles]);
  expect(permission.write).toEqual(permission.edit);
  expect(permission).toMatchObject({ bash: 'deny', webfetch: 'ask', 'orvanta_*': 'ask', browser_site: 'ask' });
  expect(agent.general!.permission).toEqual({ skill: { 'customize-opencode': 'deny' }, report_signal: 'deny' });
  expect(plugin.map((path) => path.split('/').at(-1))).toEqual([
    'orvanta-token-plugin.js',
    'orvanta-browser-plugin.js',
  ]);
  // The 60_000 that `testConfig` gives for the call chain, plus 5000 of slack.
  expect(mcp.orvanta).toMatchObject({ oauth: false, timeout: 65_000 });
});

test('leaves out what is switched off or unknown', () => {
  const config = testConfig({ hub: null, callChainTimeoutMs: null, instructions: [] });
  expect(Object.keys(config.mcp)).toEqual(['orvanta']);
  expect(config.mcp.orvanta!.timeout).toBe(125_000);
  expect(config).not.toHaveProperty('instructions');
  expect(() => testConfig({ models: [] })).toThrow('Model catalog is empty');
});

test('the assistant is told its rules in five blocks', () => {
  const { agent } = testConfig();
  const prompt = agent.orvanta!.prompt!;
  expect(agent.general!.prompt).toBe(prompt);
  expect(prompt.match(/Orvanta/g)).toHaveLength(3);
  expect(prompt.endsWith('.\n')).toBe(true);
  // Blank lines part the blocks, so a blank line added inside a section would raise the count and
  // fail here.
  const [opening, ...sections] = prompt.trimEnd().split('\n\n');
  expect(opening).toMatch(/^[^\n]+$/);
  expect(sections).toHaveLength(4);
  // A section is one heading line that ends in a colon, then one or more lines that start with a
  // dash. An item wrapped onto a second line doesn't fit.
  for (const section of sections) expect(section).toMatch(/^[^\n-][^\n]*:(\n- [^\n]+)+$/);
});

test('describes each model by what it takes', () => {
  const models = renderEngineModels([
    catalogModel({ contextWindow: 200_000, maxOutputTokens: 64_000, acceptsPdf: true, reasoning: true }),
    catalogModel({ id: 'small', maxOutputTokens: 64_000 }),
    catalogModel({ id: 'writer', name: 'Named twice', contextWindow: 256_000, acceptsImage: true }),
  ]);
  // Two rows share the id 'writer': the later one gives the data, while the key keeps the place of
  // the first, before 'small'. Its output limit of 32_000 comes without a count in the row;
  // 'small' has an output count but no context window, and gets no limit.
  expect(Object.entries(models)).toEqual([
    [
      'writer',
      {
        name: 'Named twice',
        modalities: { input: ['text', 'image'], output: ['text'] },
        limit: { context: 256_000, output: 32_000 },
      },
    ],
    ['small', { name: 'Writer', modalities: { input: ['text'], output: ['text'] } }],
  ]);
});

test.each([
  [{ name: 'Another name' }, true],
  [{ acceptsImage: true }, false],
  [{ reasoning: true }, false],
  [{ contextWindow: 100_000 }, false],
] as const)('the engine can go on with a model that now has %o: %s', (change, same) => {
  // Both models keep the default id, so each is found under `writer`.
  const [written, wanted] = [catalogModel(), catalogModel(change)].map((model) => renderEngineModels([model]).writer!);
  expect(sameModelInputs(written!, wanted!)).toBe(same);
});

// A limit of 0 fails the schema, which wants a positive number. With status 500 the body isn't
// looked at, though its limit is a good one.
test.each([
  [200, { callChainTimeoutMs: 60_000, connectors: [] }, 60_000],
  [200, { callChainTimeoutMs: 0 }, null],
  [500, { callChainTimeoutMs: 60_000 }, null],
])('reads the time limit of connector calls from %i %o', async (status, body, timeout) => {
  expect(await readCallChainTimeout(async () => ({ outcome: 'response', status, body }))).toBe(timeout);
});
