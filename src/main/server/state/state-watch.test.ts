/*
 * Drives StateWatch with prepared reads and collects the titles it announces. Each look takes the
 * next read from the queue, so a test has to supply as many reads as it looks.
 */
import { expect, test } from 'vitest';
import type { StateNotice } from '../../../shared/state-notice.ts';
import type { BoxOffer } from './state-notices.ts';
import { StateWatch } from './state-watch.ts';

const offer = (...groups: string[]): BoxOffer => ({
  groups: groups.map((name) => ({ id: name, name })),
  skills: [],
});

function watching(...reads: Promise<BoxOffer>[]) {
  const told: string[] = [];
  const watch = new StateWatch({
    read: () => reads.shift()!,
    announce: ({ title }: StateNotice) => void told.push(title),
  });
  return { watch, told };
}

test('a group left during an outage is no news when the server returns, a later one is', async () => {
  const { watch, told } = watching(
    Promise.resolve(offer('A', 'B')),
    Promise.reject(new Error('gone')),
    Promise.reject(new Error('gone')),
    Promise.resolve(offer('A')),
    Promise.resolve(offer()),
  );
  // The first look sets the base, the second tells of the outage and the third is silent. The
  // fourth tells only of the return, though B is gone, and takes A alone as the new base, so the
  // fifth reports just A.
  for (let look = 0; look < 5; look += 1) await watch.look();
  expect(told).toEqual(['Сервер не отвечает', 'Связь с сервером вернулась', 'Вас убрали из группы «A»']);
});

test.each([
  ['is older', async () => offer('A')],
  ['gave up', () => Promise.reject<BoxOffer>(new Error('No whole answer'))],
])('an overtaken look that %s takes nothing back', async (_, late) => {
  let end = (_offer: Promise<BoxOffer>) => {};
  // The executor runs at once, so `end` is the real resolver before anything calls it.
  const slow = new Promise<BoxOffer>((resolve) => {
    end = resolve;
  });
  const { watch, told } = watching(Promise.resolve(offer('A')), slow, Promise.resolve(offer()));
  await watch.look();
  const overtaken = watch.look();
  await watch.look();
  // The third look has already ended. Without the check of turns, the older offer would be told as
  // joining A again, and the failure as an outage.
  end(late());
  await overtaken;
  expect(told).toEqual(['Вас убрали из группы «A»']);
});
