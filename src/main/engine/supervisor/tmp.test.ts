/*
 * Walks a test engine through a start, one session with two prompts and a re-provisioning of the
 * skills, and prints what happens at each stage. It makes no assertions, so its result is the
 * console output.
 */
import { mkdirSync } from 'node:fs';
import { test, vi } from 'vitest';
import { startTestEngine } from '../test-engine.ts';
test('x', async () => {
    const { supervisor, log, directories } = await startTestEngine();
    const types: string[] = [];
    supervisor.onEvent(({type, properties}) => types.push(type + (type.includes('error') || type.includes('ask') ? JSON.stringify(properties) : '')));
    // A failed start is only printed, and the test goes on to the next step.
    await supervisor.ensureRunning().catch((e) => console.log(e));
    const directory = `${directories.chats}/one`; mkdirSync(directory);
    const client = supervisor.client();
    const made = await client.request({ method: 'POST', path: '/session', query: { directory }, body: {} });
    const id = (made.body as any).id;
    const model = { providerID: 'orvanta', modelID: supervisor.catalogEntries()[0]!.id };
    for (const text of ['Привет', 'вызови webfetch {"url":"http://127.0.0.1:1/"}']) {
      // Marks where this prompt's events begin, so that an idle event of the previous prompt can't
      // end the wait.
      const before = types.length;
      const sent = await client.request({ method: 'POST', path: `/session/${id}/prompt_async`, query: { directory }, body: { model, parts: [{ type: 'text', text }] } });
      console.log(sent.status);
      // Running out of time is swallowed, so the events gathered so far are still printed.
      await vi.waitFor(() => { if (!types.slice(before).some((t) => /idle|asked/.test(t))) throw new Error('wait'); }, { timeout: 8000 }).catch(() => {});
      console.log(types.slice(before).join(' ').slice(0, 3000));
    }
    console.log(JSON.stringify((await client.request({ method: 'GET', path: `/session/${id}/message`, query: { directory } })).body).slice(0, 1500));
    await supervisor.reprovisionSkills();
    console.log(log.join('\n'));
});
