/*
 * Tries the scrollbar in a real browser on two nested lists: an inner one of 300 × 200 px that
 * scrolls both ways, and an outer one that scrolls only down. Timeouts and `performance` are
 * faked, so the tests decide when the thumbs' time is up, while animation frames stay real and
 * must be waited for before a thumb is measured. Since the outer list has no room sideways, a
 * visible horizontal thumb tells that the inner one holds them.
 */
import '../../theme.css';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Locator, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { OverlayScrollbar } from './overlay-scrollbar.tsx';

const outer = page.getByTestId('outer');
const inner = page.getByTestId('inner');

const thumb = (axis = 'vertical') => document.querySelector(`[data-overlay-thumb="${axis}"]`) as HTMLElement;
const shown = (axis?: string) => thumb(axis).hasAttribute('data-visible');
const box = (axis?: string) => thumb(axis).getBoundingClientRect();
const frames = (count = 3): Promise<void> =>
  new Promise((done) => requestAnimationFrame(() => (count > 1 ? done(frames(count - 1)) : done())));

/** Turns the wheel, and waits until the scrolling has come to rest. */
async function wheel(target: Locator, y: number): Promise<void> {
  const places = () => outer.element().scrollTop + inner.element().scrollTop;
  await userEvent.wheel(target, { delta: { y } });
  // Ends once three frames pass without movement. No sum of places is −1, so it waits at least
  // once, even if the wheel moved nothing.
  for (let before = -1; before !== places(); await frames()) before = places();
}

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  await render(
    <>
      <div data-testid="outer" style={{ width: 400, height: 300, overflowY: 'auto' }}>
        <div data-testid="inner" style={{ width: 300, height: 200, overflow: 'auto' }}>
          <div style={{ width: 600, height: 1000 }} />
        </div>
        <div data-testid="rest" style={{ height: 20_000 }} />
      </div>
      <OverlayScrollbar />
    </>,
  );
});

afterEach(() => {
  vi.useRealTimers();
});

test('the thumbs show for what the person scrolls, and go when it has stood still', async () => {
  // Scrolled by code, not by the person: no thumb may show.
  inner.element().scrollTop = 100;
  await frames();
  expect(shown()).toBe(false);

  await wheel(inner, 100);
  // Each track leaves the corner free for the other.
  expect(box()).toMatchObject({ right: inner.element().getBoundingClientRect().right, height: (190 * 200) / 1000 });
  expect(box('horizontal')).toMatchObject({ width: (290 * 300) / 600 });

  // One millisecond short of the hiding time. The hovered thumb then outlasts it, and leaving it
  // starts the full second anew.
  vi.advanceTimersByTime(999);
  expect(shown()).toBe(true);
  await userEvent.hover(page.elementLocator(thumb()));
  vi.advanceTimersByTime(5000);
  expect(shown()).toBe(true);
  await userEvent.hover(page.getByTestId('rest'));
  vi.advanceTimersByTime(1000);
  expect(shown() || shown('horizontal')).toBe(false);
});

test('a list that comes to its end keeps the thumbs until the movement is over', async () => {
  // Ten pixels before the end, which is at 1000 − 200 = 800.
  inner.element().scrollTop = 790;
  await wheel(inner, 100);
  expect(shown('horizontal')).toBe(true);
  outer.element().scrollTop = 50;
  await frames();
  expect(shown('horizontal')).toBe(true);

  vi.advanceTimersByTime(300);
  await wheel(inner, 100);
  expect(shown('horizontal')).toBe(false);
  // 300 px of 20,200 would give a thumb of about 4 px, so the least length applies.
  expect(box()).toMatchObject({ right: outer.element().getBoundingClientRect().right, height: 24 });
});

test('a thumb shows no more than the part of its list that one sees', async () => {
  await wheel(inner, 10);
  // Leaves the lowest 30 px of the inner list in view, while its thumb is still near the top. At
  // the end of the list the thumb spans 152 to 190, of which the part from 170 on is seen: 20 px.
  outer.element().scrollTop = 170;
  await frames();
  expect(shown()).toBe(false);
  inner.element().scrollTop = 800;
  await frames();
  expect(box()).toMatchObject({ top: outer.element().getBoundingClientRect().top, height: 20 });
});

test('a dragged thumb scrolls to the end and no further, and goes on where it is when the content grows', async () => {
  await wheel(inner, 10);
  const list = inner.element();
  const drag = (type: string, clientY: number) =>
    thumb().dispatchEvent(
      new PointerEvent(type, { clientY, pointerId: 1, buttons: 1, bubbles: true, cancelable: true }),
    );
  drag('pointerdown', 100);
  // 50 of the thumb's 152 px of travel stand for about 263 of the 800 px that the list can scroll.
  drag('pointermove', 150);
  await frames();
  const dragged = list.scrollTop;
  expect(dragged).toBeGreaterThan(200);

  list.firstElementChild?.setAttribute('style', 'width: 600px; height: 4000px');
  await frames();
  // The pointer hasn't moved, so the list mustn't either, though a pixel of the thumb now stands
  // for far more content.
  drag('pointermove', 150);
  expect(list.scrollTop).toBe(dragged);
  drag('pointermove', 5000);
  expect(list.scrollTop).toBe(3800);

  // Ends the drag without a pointerup; the move after it must do nothing.
  window.dispatchEvent(new Event('blur'));
  drag('pointermove', 0);
  expect(list.scrollTop).toBe(3800);
});
