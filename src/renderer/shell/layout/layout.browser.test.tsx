/*
 * Renders the layout in a browser page and drives it with keys, mouse and window sizes. All tests
 * but the last go through Workspace, which joins useSidePanel to WorkspaceLayout as an app would;
 * the last renders the context column by itself. The sidebar store, localStorage, the fake bridge
 * and the browser stub outlive a single test, so they are set back before each one.
 */
import '../../theme.css';
import { useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { closeCover, openTasks } from '../../cover/cover-store.ts';
import { sidebarView } from '../../sidebar/view/sidebar-view-store.ts';
import { main } from '../../testing/fake-bridge.ts';
import { type ContextColumn, ContextColumnLayout } from './context-column.tsx';
import { useSidePanel } from './use-side-panel.ts';
import { WorkspaceLayout } from './workspace-layout.tsx';

const sidebar = page.getByLabelText('Поиск');
const panel = page.getByRole('textbox', { name: 'Адрес' });
const chat = page.getByRole('textbox', { name: 'Сообщение' });
const cover = page.getByRole('heading', { name: 'Все чаты' });
const leftEdge = page.getByRole('separator', { name: 'Ширина боковой панели' });
const rightEdge = page.getByRole('separator', { name: 'Ширина правой панели' });

/**
 * Shared by the tests and the stub below: `front` is read at each call, so a test can change it
 * between two key presses, and `sent` records the shortcuts passed to the browser.
 */
const browser = { front: true, sent: vi.fn() };
const browserSide = {
  inFront: () => browser.front,
  bring() {
    browser.front = true;
  },
};

/**
 * The cover is plain state here: the button puts it on, and `lift` is how the side panel's keys
 * take it off.
 */
function Workspace() {
  const [covered, setCovered] = useState(false);
  const side = useSidePanel({
    available: true,
    browserSide,
    cover: { on: covered, lift: () => setCovered(false) },
    sendBrowserShortcut: browser.sent,
  });
  return (
    <WorkspaceLayout
      sidebar={<input aria-label="Поиск" />}
      aside={side.open && <input aria-label="Адрес" />}
      asideMaximized={side.maximized}
      cover={covered && <h1>Все чаты</h1>}
    >
      <input data-composer-input="" aria-label="Сообщение" />
      <button type="button" onClick={() => setCovered(true)}>
        Все чаты
      </button>
    </WorkspaceLayout>
  );
}

async function openWindow(width: number) {
  await page.viewport(width, 800);
  const screen = await render(
    <div style={{ height: 800 }}>
      <Workspace />
    </div>,
  );
  await expect.element(chat).toBeVisible();
  return screen;
}

const widthOf = (id: string) => document.getElementById(id)?.getBoundingClientRect().width ?? 0;

/** Gives whether the window has taken the keys. */
function press(code: string, more: KeyboardEventInit = {}): boolean {
  // Without `cancelable`, preventDefault would have no effect and the keys would never count as
  // taken.
  const keys = { code, ctrlKey: true, bubbles: true, cancelable: true, ...more };
  // dispatchEvent returns false once a listener has called preventDefault, hence the negation.
  return !document.body.dispatchEvent(new KeyboardEvent('keydown', keys));
}
const togglePanel = () => press('KeyB', { shiftKey: true });
const toggleSidebar = () => press('KeyB');

/** By the mouse, to this place of the window. */
const drag = (edge: typeof leftEdge, x: number) =>
  userEvent.dragAndDrop(edge, page.elementLocator(document.body), { targetPosition: { x, y: 400 } });

beforeEach(() => {
  main.reset();
  localStorage.clear();
  sidebarView().setPanelOpen(true);
  sidebarView().setPanelWidth(256);
  browser.front = true;
  browser.sent.mockClear();
});

test('the sidebar keeps the width it is dragged to, and what stands in it, also while it is hidden', async () => {
  await openWindow(1280);
  expect(widthOf('sidebar')).toBe(256);
  await userEvent.fill(sidebar, 'отчёт');
  await drag(leftEdge, 300);
  await expect.poll(() => widthOf('sidebar')).toBe(300);
  // 900 lies beyond the sidebar's maximum, so the width stops at 400.
  await drag(leftEdge, 900);
  await expect.poll(() => widthOf('sidebar')).toBe(400);
  expect(sidebarView().state.panel.width).toBe(400);

  await userEvent.click(page.getByRole('button', { name: 'Скрыть боковую панель' }));
  await expect.element(sidebar).not.toBeVisible();
  expect(sidebarView().state.panel.open).toBe(false);
  await userEvent.click(page.getByRole('button', { name: 'Показать боковую панель' }));
  await expect.element(sidebar).toHaveValue('отчёт');
  expect(widthOf('sidebar')).toBe(400);

  // Hiding the sidebar while the focus is in it must hand the focus to the message field.
  await userEvent.click(sidebar);
  toggleSidebar();
  await expect.element(chat).toHaveFocus();
});

test('the side panel takes half of the room, then what the person gives it, until a double click', async () => {
  const { unmount } = await openWindow(1440);
  togglePanel();
  // Half of what the sidebar leaves: (1440 - 256) * 0.5 = 592, which is above the preferred 480
  // and below the maximum of 1440 - 360 = 1080.
  await expect.poll(() => widthOf('aside')).toBe(592);
  expect(document.documentElement.style.getPropertyValue('--side-panel-width')).toBe('592px');
  rightEdge.element().focus();
  // The panel stands to the right of its edge, so ArrowLeft widens it by one step of 16.
  await userEvent.keyboard('{ArrowLeft}');
  await expect.poll(() => widthOf('aside')).toBe(608);
  await drag(rightEdge, 740);
  // The edge at 740 leaves 1440 - 740 = 700 to the panel.
  await expect.poll(() => widthOf('aside')).toBe(700);
  // A wider window does not recompute a width that the person has chosen.
  await page.viewport(1500, 800);
  await expect.poll(() => [widthOf('aside'), widthOf('sidebar')]).toEqual([700, 256]);

  await unmount();
  expect(document.documentElement.style.getPropertyValue('--side-panel-width')).toBe('');
  // A new mount has no state of its own, so the 700 below can only come from what was stored.
  await openWindow(1440);
  togglePanel();
  await expect.poll(() => widthOf('aside')).toBe(700);
  // The double click forgets the stored width and computes the default anew.
  await userEvent.dblClick(rightEdge);
  await expect.poll(() => widthOf('aside')).toBe(592);
  expect(localStorage.getItem('orvanta.side-panel.width')).toBe(null);
});

// 1100 is below the 1200 under which the sidebar yields, but not narrow, so the stored preference
// still counts.
test('in a window of 1100 the sidebar makes room for the side panel, and nothing of it is remembered', async () => {
  await openWindow(1100);
  togglePanel();
  await expect.element(panel).toBeVisible();
  await expect.element(sidebar).not.toBeVisible();
  // This only takes back the yielding; the preference is not written.
  toggleSidebar();
  await expect.element(sidebar).toBeVisible();
  togglePanel();
  await expect.element(panel).not.toBeInTheDocument();
  // Each opening of the panel makes the sidebar yield again, even after the person had brought it
  // back.
  togglePanel();
  await expect.element(sidebar).not.toBeVisible();
  togglePanel();
  await expect.element(sidebar).toBeVisible();
  expect(sidebarView().state.panel.open).toBe(true);
});

test('a narrow window starts without the sidebar, and forgets that it was shown', async () => {
  await openWindow(700);
  await expect.element(sidebar).not.toBeVisible();
  toggleSidebar();
  await expect.element(sidebar).toBeVisible();
  // Crossing the narrow limit in either direction drops the choice made in the narrow window; at
  // 1000 the sidebar shows because the preference says so.
  await page.viewport(1000, 800);
  await expect.element(sidebar).toBeVisible();
  await page.viewport(700, 800);
  await expect.element(sidebar).not.toBeVisible();
});

test('the sidebar of a narrow window makes room for the side panel, and brought back it squeezes no chat', async () => {
  // 750 is narrow for the sidebar, yet not below 740, so the panel opens beside the chat and not
  // in its place.
  await openWindow(750);
  toggleSidebar();
  await expect.element(sidebar).toBeVisible();
  togglePanel();
  await expect.element(panel).toBeVisible();
  await expect.element(sidebar).not.toBeVisible();
  toggleSidebar();
  await expect.element(sidebar).toBeVisible();
  // With the panel at its minimum of 380, a sidebar of 256 in the same row would leave the chat
  // only 750 - 380 - 256 = 114.
  expect(widthOf('main')).toBeGreaterThan(300);
});

test('in a very narrow window the side panel takes the place of the chat, until Escape', async () => {
  await openWindow(730);
  togglePanel();
  // Below 740 the panel opens maximized and takes the whole window.
  await expect.poll(() => widthOf('aside')).toBe(730);
  await userEvent.fill(panel, 'example.org');
  await userEvent.keyboard('{Escape}');
  // Beside the chat the maximum would be 730 - 360 = 370, but the bounds never go below the
  // minimum, so the default of 480 is clamped to 380.
  await expect.poll(() => widthOf('aside')).toBe(380);
  await expect.element(panel).toHaveValue('example.org');
});

test('what lies under a cover can’t be reached; the panel’s keys lift it, and bring the browser to the front', async () => {
  await openWindow(1280);
  togglePanel();
  await userEvent.click(page.getByRole('button', { name: 'Все чаты' }));
  await expect.element(cover).toBeVisible();
  await userEvent.click(sidebar);
  await userEvent.tab();
  await expect.element(leftEdge).toHaveFocus();
  await userEvent.tab();
  expect(document.activeElement?.closest('#main, #aside')).toBe(null);
  // Under a cover the toggle lifts it and leaves the panel open, where it would otherwise close
  // it.
  togglePanel();
  await expect.element(cover).not.toBeInTheDocument();
  await expect.element(panel).toBeVisible();

  // With another page in front, the first toggle brings the browser forward; only the next one
  // closes the panel.
  browser.front = false;
  togglePanel();
  await expect.element(panel).toBeVisible();
  expect(browser.front).toBe(true);
  // This press arrives over the bridge and not as a key event of the window, but ends in the same
  // toggle.
  main.push('browserShortcut', 'toggle-panel');
  await expect.element(panel).not.toBeInTheDocument();
});

test('the browser’s keys open the panel and reach the browser once, however long they are held', async () => {
  await openWindow(1280);
  // With the panel closed there is no tab to close, so the key is left to others.
  expect(press('KeyW')).toBe(false);
  // A repeated press is still taken, to keep its default action from running, but is not acted on
  // again.
  expect([press('KeyT'), press('KeyT', { repeat: true })]).toEqual([true, true]);
  await expect.element(panel).toBeVisible();
  expect(press('KeyW')).toBe(true);
  expect(browser.sent.mock.calls).toEqual([['new-tab'], ['close-tab']]);
});

test('the context column stands beside a wide chat and over a narrow one, where Escape closes it', async () => {
  const column = { open: true, onClose: vi.fn(), onMode: vi.fn(), node: <p>Контекст</p> } satisfies ContextColumn;
  await page.viewport(1400, 800);
  await render(
    <ContextColumnLayout column={column}>
      <input aria-label="Сообщение" />
    </ContextColumnLayout>,
  );
  await expect.element(page.getByText('Контекст')).toBeVisible();
  // At 1400 the column stands beside the chat, so there is no backdrop to listen for Escape.
  await userEvent.keyboard('{Escape}');
  expect(column.onClose).not.toHaveBeenCalled();

  await page.viewport(800, 800);
  await expect.poll(() => column.onMode.mock.lastCall).toEqual(['sheet']);
  // What lies over both goes first.
  openTasks();
  await userEvent.keyboard('{Escape}');
  expect(column.onClose).not.toHaveBeenCalled();
  closeCover();
  await userEvent.keyboard('{Escape}');
  // The column covers the right 300 of 800, so x = 50 hits the backdrop. `open` stays true
  // throughout, which lets both the Escape and this click call onClose.
  await userEvent.click(page.elementLocator(document.body), { position: { x: 50, y: 10 } });
  expect(column.onClose).toHaveBeenCalledTimes(2);
});
