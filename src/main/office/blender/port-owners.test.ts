/*
 * Feeds windowsPortOwners made-up netstat and tasklist output, with Russian headings and one
 * German state, to show that it reads columns and not words.
 */
import { expect, test } from 'vitest';
import { windowsPortOwners } from './port-owners.ts';

/**
 * For port 9876 only processes 40 and 50 count: 19876 merely ends in the same digits, 60 has a
 * peer, and 70 listens on another address. Process 40 has two lines, which become one exposed
 * owner.
 */
const LISTENERS = `
Активные подключения

  Имя    Локальный адрес        Внешний адрес          Состояние       PID
  TCP    0.0.0.0:19876          0.0.0.0:0              LISTENING       1
  TCP    127.0.0.1:9876         0.0.0.0:0              LISTENING       40
  TCP    0.0.0.0:9876           0.0.0.0:0              LISTENING       40
  TCP    127.0.0.1:9876         0.0.0.0:0              ABHÖREN         50
  TCP    127.0.0.1:9876         127.0.0.1:51000        ESTABLISHED     60
  TCP    192.168.0.5:9876       0.0.0.0:0              LISTENING       70
`;
const IMAGES: Readonly<Record<string, string>> = {
  'PID eq 40': '"blender.exe","40","Console","1","512 000 КБ"\r\n',
  'IMAGENAME eq blender.exe': '"blender.exe","40","Console","1","1 КБ"\r\n"blender.exe","41","Console","1","1 КБ"\r\n',
};

test('who listens on a port is read in any language of Windows', async () => {
  // The real tools end their lines with CRLF, so the PID column must survive a trailing carriage
  // return.
  const owners = windowsPortOwners(
    async () => LISTENERS.replaceAll('\n', '\r\n'),
    async ([, filter = '']) => IMAGES[filter] ?? 'Информация: нет "задач", отвечающих заданным критериям.\r\n',
  );
  expect(await owners.listeners(9876)).toEqual([
    { pid: 40, exposed: true, image: 'blender.exe' },
    { pid: 50, exposed: false, image: null },
  ]);
  expect(await owners.listeners(9877)).toEqual([]);
  expect(await owners.blenderWindows()).toBe(2);
});
