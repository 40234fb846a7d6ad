/*
 * Draws the request cards in a browser, inside an opened thread, and checks their words, what
 * their buttons answer and where the focus stays. Table rows become requests through `request`;
 * `draw` then renders a card, presses its buttons and hands back words and answers to compare. One
 * `onAnswer` mock is shared by the tests of request cards, so its calls have to be cleared before
 * they are counted. The last test gives the wait cards a mock of their own and feeds them tabs
 * through the fake bridge.
 */
import type { ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { BrowserThread } from '../../../shared/browser-thread.ts';
import { main } from '../../testing/fake-bridge.ts';
import { messageField } from '../../testing/message-field.ts';
import { openThread } from '../../testing/open-thread.tsx';
import { type PermissionRequest, parsePermissionRequest } from '../permission-request.ts';
import { AgentSiteRequestCard } from './agent-site-request-card.tsx';
import { BrowserWaitCard } from './browser-wait-card.tsx';
import { LibraryFileRequestCard } from './library-file-request-card.tsx';
import { OutboundRequestCard } from './outbound-request-card.tsx';

/**
 * Goes through the real parser, so a card gets what an event would give it; the `!` holds only
 * while the parser accepts these properties. `more` is spread last and wins over the parsed
 * fields, which is how a row sets `outbound` directly.
 */
const request = (permission: string, metadata: object, more: Partial<PermissionRequest> = {}): PermissionRequest => ({
  ...parsePermissionRequest({
    type: 'permission.asked',
    sessionID: 'chat',
    directory: '/chat',
    properties: { id: 'per_1', permission, metadata },
  })!,
  ...more,
});
const outbound = (site: string | null) => ({ outbound: { site } });
const SHOP = 'https://shop.example/a';

const onAnswer = vi.fn();
const card = page.getByRole('alertdialog');
/**
 * The matches come in document order, not in the order of the selector, so the button labels
 * follow the text of the card.
 */
const wordsOf = (element: Element) => [...element.querySelectorAll('p, pre, button')].map((each) => each.textContent);

/** The words of a card, and what each of its buttons answers. */
async function draw(decision: ReactNode) {
  onAnswer.mockClear();
  await openThread([], { decision });
  const buttons = card.getByRole('button').elements() as HTMLElement[];
  // The mock changes nothing on the screen, so the card stays and its buttons can be pressed one
  // after another.
  for (const button of buttons) button.click();
  // Each call is a list of arguments: [['once'], ['site'], ['reject']] becomes ['once', 'site',
  // 'reject'], in the order of the buttons.
  return { words: wordsOf(card.element()), answers: onAnswer.mock.calls.flat() };
}

test.each<[PermissionRequest, string[], string[]]>([
  [
    request('webfetch', { url: SHOP }, outbound('shop.example')),
    ['Ассистент хочет открыть shop.example — после чтения ваших страниц', SHOP, 'Адрес ведёт на сайт shop.example'],
    ['once', 'site', 'reject'],
  ],
  [
    request('websearch', { title: 'курс' }, outbound(null)),
    ['Ассистент хочет искать в интернете — после чтения ваших страниц', 'курс'],
    ['once', 'reject'],
  ],
  [
    request('browser_site', { url: SHOP, input: true }, outbound('shop.example')),
    [
      'Ассистент хочет ввести данные на shop.example — после чтения ваших страниц',
      SHOP,
      'Адрес ведёт на сайт shop.example',
    ],
    ['once', 'site', 'reject'],
  ],
])('what may leave with a request is asked about: %#', async (asked, lines, answers) => {
  const drawn = await draw(<OutboundRequestCard request={asked} busy={false} onAnswer={onAnswer} />);
  // Cuts the button labels off the end. The first row draws three lines and three buttons, so
  // slice(0, -3) leaves the three lines.
  expect(drawn.words.slice(0, -answers.length)).toEqual(lines);
  expect(drawn.answers).toEqual(answers);
});

test.each<[object, string, string | null, string[]]>([
  [{ url: SHOP, navigation: true }, 'открыть shop.example', 'shop.example', ['once', 'always', 'reject']],
  [{ url: 'http://a.example/' }, 'работать на http://a.example', 'http://a.example', ['once', 'always', 'reject']],
  [
    { url: SHOP, frame: true },
    'работать во встроенном окне shop.example',
    'shop.example',
    ['once', 'always', 'reject'],
  ],
  [{ url: 'https://u@a.example/', input: true }, 'ввести данные на a.example', 'a.example', ['once', 'reject']],
  [{ url: 'about:blank' }, 'работать на странице в интернете', null, ['once', 'reject']],
])('a website is asked for by the name that can be allowed: %j', async (metadata, wish, name, answers) => {
  const asked = request('browser_site', metadata);
  const drawn = await draw(<AgentSiteRequestCard request={asked} busy={false} onAnswer={onAnswer} />);
  expect(drawn.words[0]).toBe(`Ассистент хочет ${wish}`);
  // A null name makes the right side null, so that row checks that no address line is drawn.
  expect(drawn.words.find((line) => line?.startsWith('Адрес')) ?? null).toBe(name && `Адрес ведёт на сайт ${name}`);
  expect(drawn.answers).toEqual(answers);
});

test('a card leaves the keyboard to whoever writes, and is answered once', async () => {
  const asked = request('library_file', { fileId: 'fil_1', name: 'План.docx' });
  await openThread([], { decision: <LibraryFileRequestCard request={asked} busy onAnswer={onAnswer} /> });
  onAnswer.mockClear();
  await expect.element(card).toHaveTextContent('Нашла файл «План.docx» — прочитать?');
  await expect.element(messageField).toHaveFocus();
  // Two steps back from the message field reach the first button. A busy button still takes the
  // focus, but Enter on it must answer nothing.
  await userEvent.keyboard('{Shift>}{Tab}{Tab}{/Shift}{Enter}');
  await expect.element(card.getByRole('button', { name: 'Да' })).toHaveFocus();
  expect(onAnswer).not.toHaveBeenCalled();
});

test('the person is led to the first tab in which the agent waits for them', async () => {
  const tab = (id: string, agentWaits: boolean, handover: 'save' | null) => ({ id, agentWaits, handover });
  const tabs = [tab('a', false, null), tab('b', true, null), tab('c', true, 'save')];
  // Set before the thread opens, so that the cards find these tabs. The cast is needed because the
  // tabs carry just three fields.
  main.reset({ answers: { browserThread: () => ({ tabs, activeTabId: null }) as unknown as BrowserThread } });
  const onOpen = vi.fn();
  await openThread([], {
    decision: (['auto', 'ask-edits'] as const).map((mode) => (
      <BrowserWaitCard key={mode} sessionID="chat" mode={mode} onOpen={onOpen} />
    )),
  });
  const waits = (hasText: string) => page.getByRole('status').filter({ hasText }).getByRole('button');
  await userEvent.click(waits('проверьте данные на странице'));
  await userEvent.click(waits('откройте вкладку'));
  // The calls stand in the order of the clicks. Tab b comes before c and waits too, yet one of the
  // two modes passes over it and leads to c.
  expect(onOpen.mock.calls).toEqual([['c'], ['b']]);
});
