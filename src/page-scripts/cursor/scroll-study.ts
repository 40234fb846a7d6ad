import type { Engine } from '../../cursor/choreography/engine.ts';
import { pageScroller } from '../../cursor/choreography/places.ts';
import { clamp } from '../../cursor/spirit/easing.ts';
import type { StepParams } from '../../shared/cursor-step.ts';
import type { PageStudy } from '../commands/cursor-commands.ts';
import { settlePage } from './settled-page.ts';

/** What is nearer needs no scrolling. */
const NEAR_PX = 40;
const WAIT_MS = { least: 500, most: 6000 };

/** Scrolls through a long page, so that it loads what it holds back, and returns to where it was. */
export async function studyPage(engine: Engine, { maxScreens, maxSec }: StepParams): Promise<PageStudy> {
  const page = pageScroller();
  const start = performance.now();
  const { scrollTop: top, scrollHeight: heightBefore, clientHeight: screen } = page;
  const deepest = top + (maxScreens || 10) * screen;
  const end = start + (maxSec || 15) * 1000;
  const halts = engine.spirit.halts;
  const isStopped = () => engine.spirit.halts !== halts;
  const scrollTo = async (y: number) => {
    if (Math.abs(y - page.scrollTop) <= NEAR_PX) return;
    const dur = Math.min(3, 1.1 + (0.2 * Math.abs(y - page.scrollTop)) / screen);
    await engine.push({ primitive: 'scroll', params: { y, dur } });
  };

  await engine.push({ primitive: 'show' });
  let loadedMore = 0;
  while (performance.now() < end && !isStopped()) {
    const { scrollHeight: height } = page;
    await scrollTo(Math.min(page.scrollHeight - screen, deepest));
    if (isStopped() || page.scrollTop >= deepest - 2) break;
    const { loaded } = engine.showLoading();
    await settlePage(clamp(end - performance.now(), WAIT_MS.least, WAIT_MS.most));
    await loaded();
    // Many pages load on before their end is reached.
    if (page.scrollHeight <= height + NEAR_PX) break;
    loadedMore += 1;
  }
  if (!isStopped()) await scrollTo(top);
  const heightAfter = page.scrollHeight;
  return {
    loadedMore,
    heightBefore,
    heightAfter,
    screens: Number((heightAfter / screen).toFixed(1)),
    reachedEnd: heightAfter - screen <= deepest + 2,
    sec: Number(((performance.now() - start) / 1000).toFixed(1)),
  };
}
