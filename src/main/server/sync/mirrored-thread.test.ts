/*
 * Checks what a chat looks like once it is made fit for the server: the place of the application's
 * own chat folders is replaced by a label, while a folder of the person's own stays readable.
 */
import { mkdirSync, mkdtempSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { orvantaMetadata } from '../../../contract/chat-metadata.ts';
import { mirroredThread } from './mirrored-thread.ts';

const root = mkdtempSync(join(tmpdir(), 'orvanta-mirrored-'));
/**
 * The root goes through a symbolic link, so its path has two spellings, by the link and by the
 * real folder, and both must disappear.
 */
const chatsRoot = join(root, 'link', 'chats');
mkdirSync(join(root, 'real', 'chats', 'x1'), { recursive: true });
symlinkSync(join(root, 'real'), join(root, 'link'));
const backslashed = chatsRoot.replaceAll('/', '\\');

const chat = (session: Record<string, unknown>) => ({
  session: { id: 'chat', path: 'x1', ...session },
  messages: [
    {
      info: { id: 'm1', path: { cwd: chatsRoot } },
      parts: [
        {
          texts: [`${chatsRoot}/x1/a.txt`, `${root}/real/chats/x1`, `${backslashed}\\x1`, `see ${chatsRoot.slice(1)}`],
          count: 2,
        },
      ],
    },
  ],
});

test('the place of the folders of chats is shown to nobody, however it is written', async () => {
  const directory = join(chatsRoot, 'x1');
  const { session, messages } = await mirroredThread(chat({ directory }), chatsRoot);
  // Both path and directory are gone, since the directory lies within the chats' root.
  expect(session).toEqual({ id: 'chat' });
  expect(messages).toEqual([
    {
      info: { id: 'm1' },
      parts: [{ texts: ['файлы чата/x1/a.txt', 'файлы чата/x1', 'файлы чата\\x1', 'see файлы чата'], count: 2 }],
    },
  ]);
});

test('a chat shows the folder that the person gave it', async () => {
  const metadata = orvantaMetadata('/home/anna/docs');
  const planted = await mirroredThread(chat({ directory: join(chatsRoot, 'x1'), metadata }), chatsRoot);
  expect(planted.session).toEqual({ id: 'chat', directory: '/home/anna/docs', metadata });
  expect((await mirroredThread(chat({}), chatsRoot)).session).toEqual({ id: 'chat' });

  // For a folder outside the chats' root nothing is replaced, not even the root's path in the
  // messages.
  const own = chat({ directory: '/home/anna/docs' });
  expect(await mirroredThread(own, chatsRoot)).toEqual(own);
});
