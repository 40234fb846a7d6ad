import type { Engine } from '../../cursor/choreography/engine.ts';
import { isWithin, pageScroller, scrollerAround, viewOf } from '../../cursor/choreography/scrollers.ts';
import { boxOf, elementAtPoint } from '../../cursor/spirit/box-of.ts';
import { clamp } from '../../cursor/spirit/easing.ts';
import type { StepParams } from '../../shared/cursor-step.ts';
import type { PageStudy } from '../commands/cursor-commands.ts';
import { settlePage } from './settled-page.ts';

/** What is nearer needs no scrolling. */
const NEAR_PX = 40;
const WAIT_MS = { least: 500, most: 6000 };
/** In which a list that is drawn anew on each scroll has followed. */
const REDRAWN_MS = 200;

/** Scrolls through a long page, so that it loads what it holds back, and returns to where it was. */
export async function studyPage(engine: Engine, { maxScreens, maxSec }: StepParams): Promise<PageStudy> {
  const page = pageScroller();
  const start = performance.now();
  const { scrollHeight: heightBefore, clientHeight: screen } = page;
  const end = start + (maxSec || 15) * 1000;
  const halts = engine.spirit.halts;
  const isStopped = () => engine.spirit.halts !== halts;
  const scrollTo = async (scroller: Element, y: number) => {
    const way = Math.abs(y - scroller.scrollTop);
    if (way <= NEAR_PX) return;
    const dur = Math.min(3, 1.1 + (0.2 * way) / screen);
    await engine.push({ primitive: 'scroll', target: scroller, params: { y, dur } });
  };

  let loadedMore = 0;
  const studied = new Set<Element>();
  /** True: there is no more of it than the page holds now. */
  const study = async (scroller: Element): Promise<boolean> => {
    studied.add(scroller);
    const { scrollTop: top, clientHeight } = scroller;
    const deepest = top + (maxScreens || 10) * clientHeight;
    const kept: (() => boolean)[] = [];
    let isWhole = await studyWithin(scroller);
    let isOver = false;
    while (!isOver && performance.now() < end && !isStopped()) {
      const { scrollHeight: height } = scroller;
      await scrollTo(scroller, Math.min(height - clientHeight, deepest));
      if (isStopped() || scroller.scrollTop >= deepest - 2) break;
      const { loaded } = engine.showLoading();
      const mostMs = clamp(end - performance.now(), WAIT_MS.least, WAIT_MS.most);
      const stopped = performance.now();
      await settlePage(mostMs, { page: scroller, growing: true });
      const isAtRest = performance.now() - stopped < mostMs;
      await loaded();
      kept.push(noteShown(scroller));
      isWhole = (await studyWithin(scroller)) && isWhole;
      // Many pages load on before their end is reached.
      if (scroller.scrollHeight > height + NEAR_PX) loadedMore += 1;
      else if (isAtRest) isOver = true;
      else break;
    }
    if (isStopped()) return false;
    if (Math.abs(top - scroller.scrollTop) > NEAR_PX) {
      await scrollTo(scroller, top);
      await new Promise((resolve) => setTimeout(resolve, REDRAWN_MS));
    }
    return isOver && isWhole && kept.every((isKept) => isKept());
  };
  /** The boxes that scroll by themselves and are seen now. */
  const studyWithin = async (scroller: Element): Promise<boolean> => {
    let isWhole = true;
    for (const element of shownIn(scroller)) {
      const box = scrollerAround(element);
      if (!box || studied.has(box) || !isWithin(box, scroller) || box.localName === 'textarea') continue;
      isWhole = (await study(box)) && isWhole;
    }
    return isWhole;
  };

  await engine.push({ primitive: 'show' });
  const reachedEnd = await study(page);
  const heightAfter = page.scrollHeight;
  return {
    loadedMore,
    heightBefore,
    heightAfter,
    screens: Number((heightAfter / screen).toFixed(1)),
    reachedEnd,
    sec: Number(((performance.now() - start) / 1000).toFixed(1)),
  };
}

const COLUMNS = [0.03, 0.25, 0.5, 0.75];
const ROWS = [0.1, 0.3, 0.5, 0.7, 0.9];

/** Some of what stands in one column of a scroller, from top to bottom. */
function shownIn(scroller: Element, column = 0.5): Element[] {
  const { left, width } = boxOf(scroller);
  const { top, bottom } = viewOf(scroller);
  const found = ROWS.map((row) => elementAtPoint(left + width * column, top + (bottom - top) * row));
  return Array.from(new Set(found)).filter((element) => element !== null && isWithin(element, scroller)) as Element[];
}

/** The answer: whether what is shown now is still in the page. Long lists drop what has left the screen. */
function noteShown(scroller: Element): () => boolean {
  const { top, bottom } = viewOf(scroller);
  // One by one: beside a list there may be a menu, which stays.
  const columns = COLUMNS.map((column) =>
    shownIn(scroller, column)
      .filter((element) => boxOf(element).height < bottom - top)
      .map((element) => ({ element, text: element.textContent })),
  );
  return () =>
    columns.every((texts) => {
      const gone = texts.filter(({ element, text }) => !element.isConnected || element.textContent !== text);
      return gone.length < 2 || gone.length * 2 < texts.length;
    });
}
