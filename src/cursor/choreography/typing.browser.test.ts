/*
 * Lets a native hook accept every operation and only afterwards report each one as failed. The
 * stub stores the failure callbacks and answers true; calling them in order must then carry out
 * the clearing and typing through page events, in both fields.
 */
import { expect, onTestFinished, test } from 'vitest';
import { Engine } from './engine.ts';

test('types by the events of the page what real input could not', async () => {
  document.body.innerHTML = '<input id="name" value="Анна"><textarea id="note">Да</textarea>';
  const lost: (() => void)[] = [];
  // `push` returns the new length, so the answer is always true.
  const native = (_: unknown, onFail: () => void) => lost.push(onFail) > 0;
  const engine = new Engine({ native }, { mount: document.body });
  onTestFinished(() => engine.destroy());
  engine.spirit.setInstant(true);
  await Promise.all([
    engine.push({ primitive: 'type', target: '#name', params: { text: 'Иван', clear: true } }),
    engine.push({ primitive: 'type', target: '#note', params: { text: ', нет', instantOver: 0 } }),
  ]);
  for (const fail of lost) fail();
  const values = [...document.querySelectorAll<HTMLInputElement>('input, textarea')].map(({ value }) => value);
  expect(values).toEqual(['Иван', 'Да, нет']);
});
