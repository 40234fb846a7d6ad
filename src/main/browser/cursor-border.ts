// Waits for a caller, as the cursor over the window does.
import { browserArea, type CursorFrame, crossing, type Point, zoomOf } from '../../shared/cursor-frame.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { Logger } from '../log/logger.ts';
import type { PageLink } from './agent/page-link.ts';
import type { BrowserTabs } from './browser-tabs.ts';

/** How far outside the page a cursor may be that meant its edge. */
const EDGE_SLACK = 1;

/** Hands the agent's cursor over between the window and a page of the browser. */
export interface CursorBorder {
  frame(): CursorFrame | null;
  /** Where it came in, in pixels of the page; null when the page doesn't take it. */
  intoPage(point: unknown): Promise<Point | null>;
  /** Towards a point of the window. Where it went out of the page, and where it came into the window. */
  outOfPage(to: Point): Promise<{ readonly left: Point; readonly entered: Point } | null>;
}

interface CursorBorderNeeds {
  readonly tabs: Pick<BrowserTabs, 'shownPage'>;
  /** Of the interface page, 1 at its natural size. */
  readonly appZoom: () => number;
  readonly showInWindow: (at: Point) => void;
  readonly logger: Logger;
}

type BorderCommand = 'spirit-where' | 'spirit-arrive' | 'spirit-leave';

export function createCursorBorder({ tabs, appZoom, showInWindow, logger }: CursorBorderNeeds): CursorBorder {
  const shownFrame = () => {
    const shown = tabs.shownPage();
    return shown && { link: shown.link, frame: { bounds: shown.bounds, appZoom: appZoom(), pageZoom: 1 } };
  };
  const ask = async (link: PageLink, name: BorderCommand, at: Point = { x: 0, y: 0 }): Promise<Point | null> => {
    try {
      return readPoint(await link.bridge(name, at));
    } catch (error) {
      logger.warn('Spirit could not cross the page border', { cmd: name, reason: messageOf(error) });
      return null;
    }
  };

  return {
    frame: () => shownFrame()?.frame ?? null,
    async intoPage(point) {
      const at = readPoint(point);
      const shown = shownFrame();
      if (!at || !shown) return null;
      const { x, y } = inPage(at, shown.frame);
      const { width, height } = pageArea(shown.frame);
      const entry = { x: clamp(x, width), y: clamp(y, height) };
      const isOutside = Math.abs(entry.x - x) > EDGE_SLACK || Math.abs(entry.y - y) > EDGE_SLACK;
      return isOutside ? null : ask(shown.link, 'spirit-arrive', entry);
    },
    async outOfPage(to) {
      const shown = shownFrame();
      const from = shown && (await ask(shown.link, 'spirit-where'));
      const edge = from && crossing(from, inPage(to, shown.frame), pageArea(shown.frame));
      const left = edge && (await ask(shown.link, 'spirit-leave', edge));
      if (!left) return null;
      const entered = inWindow(left, shown.frame);
      showInWindow(entered);
      return { left, entered };
    },
  };
}

const clamp = (value: number, most: number) => Math.min(Math.max(value, 0), most);

function pageArea({ bounds, pageZoom }: CursorFrame) {
  const zoom = zoomOf(pageZoom);
  return { x: 0, y: 0, width: bounds.width / zoom, height: bounds.height / zoom };
}

function inPage({ x, y }: Point, { bounds, appZoom, pageZoom }: CursorFrame): Point {
  const [app, page] = [zoomOf(appZoom), zoomOf(pageZoom)];
  return { x: (x * app - bounds.x) / page, y: (y * app - bounds.y) / page };
}

function inWindow({ x, y }: Point, frame: CursorFrame): Point {
  const [app, page] = [zoomOf(frame.appZoom), zoomOf(frame.pageZoom)];
  const area = browserArea(frame);
  return { x: area.x + (x * page) / app, y: area.y + (y * page) / app };
}

function readPoint(value: unknown): Point | null {
  const { x, y } = (value ?? {}) as Partial<Point>;
  return Number.isFinite(x) && Number.isFinite(y) ? { x: Number(x), y: Number(y) } : null;
}
