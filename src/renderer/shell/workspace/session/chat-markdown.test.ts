/*
 * Checks that the Markdown of a read-only chat ends with its last message while the answer to it
 * may still be under way.
 */
import { expect, test } from 'vitest';
import { success } from '../../../../shared/result.ts';
import { main } from '../../../testing/fake-bridge.ts';
import type { WorkspaceServices } from '../workspace-services.ts';
import { chatMarkdown } from './chat-markdown.ts';

/**
 * Only the two stores that `chatMarkdown` reads, hence the cast.
 */
const SERVICES = {
  start: { state: { models: [] } },
  connectors: { state: { views: [] } },
} as unknown as WorkspaceServices;

const entry = (role: string, text: string) => ({
  info: { id: text, role, time: { created: 1000 } },
  parts: [{ type: 'text', text }],
});

test('a chat that is being answered on another device is saved without a word that the answer has ended', async () => {
  const question = entry('user', 'Сверь');
  for (const history of [[question], [question, entry('assistant', 'Сверяю')]]) {
    main.reset({ answers: { chatRemoteMessages: () => success(history) } });
    // `running` has no say here: for a read-only chat the history decides, be it a lone question
    // or a question with a partial answer.
    const chat = { id: 'there', directory: '', readOnly: true, title: 'Отчёт', running: false };
    const blocks = (await chatMarkdown(SERVICES, chat))?.trim().split('\n\n');
    expect(blocks?.at(-1)).toBe(history.at(-1)?.parts[0]?.text);
  }
});
