/*
 * Feeds windowTrouble one cause of each kind and looks in the text for the words that tell that
 * kind apart.
 */
import { expect, test } from 'vitest';
import { OldBrowser } from '../../platform/application/application.ts';
import { windowTrouble } from './start-trouble.ts';

/**
 * Shaped like Node's own file errors, whose code and path the text is made from.
 */
const refused = Object.assign(new Error('EACCES'), { code: 'EACCES', path: '/home/anna/pages' });

// The test's title takes the first column alone.
test.each([
  ['its sandbox', new Error('[7:7:ERROR:zygote_host_impl_linux.cc:130] No usable sandbox! If'), 'chromium-sandbox'],
  ['its libraries', new Error('error while loading shared libraries: libnss3.so'), 'Переустановите его'],
  ['its age', new OldBrowser('Chrome/110.0.1'), 'Chrome/110.0.1'],
  ['a folder of somebody else', refused, '/home/anna/pages'],
  ['nobody knows what', undefined, 'сразу закрывается'],
])('a window that %s keeps from opening is told of with what there is to do', (_, cause, told) => {
  expect(windowTrouble(cause).text).toContain(told);
});
