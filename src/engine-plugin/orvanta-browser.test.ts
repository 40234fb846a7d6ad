/*
 * Runs four hooks of the plugin with malformed values, each given as both input and output, and
 * expects them to resolve to undefined. A throw here would stop a request to the model over
 * something that only saves room or informs.
 */
import { expect, it } from 'vitest';
import { z } from 'zod';
import { orvantaBrowser } from './orvanta-browser.ts';
import { testHost } from './test-host.ts';

/**
 * The definition comes back unchanged; only the schema builder has to be real, since the tools
 * build their arguments with it.
 */
const tool = Object.assign((definition: unknown) => definition, { schema: z });

it.each([
  [undefined],
  [{}],
  [{ messages: [null], system: [null], event: null }],
  [{ messages: [{ info: {} }], system: ['<available_skills>', 1], event: { type: 'message.updated' } }],
])('lets a request to the model go on when the engine hands over %o', async (odd) => {
  const { host } = await testHost({ answer: () => ({ body: { search: true, keep: [] } }) });
  const hooks = await orvantaBrowser(tool, host.settings).server({ client: host.client });
  const names = [
    'experimental.chat.messages.transform',
    'experimental.chat.system.transform',
    'tool.definition',
    'event',
  ] as const;
  for (const name of names) {
    const hook = hooks[name] as (input: unknown, output: unknown) => Promise<void>;
    await expect(hook(odd, odd), name).resolves.toBeUndefined();
  }
});
