import { type FrameProcess, framePosition } from '../../chromium/frame-processes.ts';
import { createTurns } from '../../chromium/in-turn.ts';
import type { FrameNews } from '../../messages/frame-news.ts';
import type { ViewPoint, WebViewNews } from '../../messages/web-view.ts';
import watch from '../../page/web/watch-web-frame.ts?script';

const WORLD = 'web-view';
const BINDING = 'tellWebView';
const SOURCE = `globalThis.webFrame = ${watch}.watchWebFrame((news) => ${BINDING}(JSON.stringify(news)));`;

interface Frame {
  readonly process: FrameProcess;
  readonly contextId: number;
  readonly id: string;
}

interface FrameWatch {
  enter(process: FrameProcess): void;
  /** What the person chose in the control with this id, if that is still there. */
  choose(id: number, value: string | null): Promise<unknown>;
  /** Whether what the person types goes there. */
  focus(focused: boolean): void;
}

/** Gathers what the frames of a page tell, with the places that they have in the page. */
export function createFrameWatch(onNews: (news: WebViewNews) => void): FrameWatch {
  /** Places take a moment to find, and what came first is told first. */
  const inTurn = createTurns();
  const all = new Set<Map<number, Frame>>();
  let focused = true;
  let lastId = 0;
  let shown: { readonly id: number; readonly frame: Frame; readonly idThere: number } | null = null;

  async function take(news: FrameNews, frame: Frame): Promise<void> {
    if (news.kind === 'pointer-shape' || (news.kind === 'tooltip' && news.text === null)) {
      onNews(news);
      return;
    }
    if (news.kind === 'control') {
      if (news.control) {
        const box = moved(news.control.box, await framePosition(frame.id, frame.process));
        const isSame = shown?.frame === frame && shown.idThere === news.control.id;
        const id = isSame ? lastId : ++lastId;
        shown = { id, frame, idThere: news.control.id };
        onNews({ kind: 'control', control: { ...news.control, id, box } });
      } else if (shown?.frame === frame) {
        shown = null;
        onNews({ kind: 'control', control: null });
      }
      return;
    }
    if (news.kind === 'caret') {
      const box = news.box && moved(news.box, await framePosition(frame.id, frame.process));
      onNews({ kind: 'caret', box });
      return;
    }
    onNews(moved(news, await framePosition(frame.id, frame.process)));
  }

  /** `userGesture`: the site may do what it may only do after a press, such as opening a window. */
  const run = async ({ process, contextId }: Frame, expression: string, userGesture: boolean) => {
    try {
      await process.session.send('Runtime.evaluate', { expression, contextId, userGesture });
    } catch {
      // The frame has just gone.
    }
  };
  const showCaret = (frame: Frame) => void run(frame, `webFrame.showCaret(${focused})`, false);

  return {
    enter(process) {
      const { session } = process;
      const frames = new Map<number, Frame>();
      const forget = (gone: readonly Frame[]) => {
        for (const frame of gone) {
          frames.delete(frame.contextId);
          if (shown?.frame !== frame) continue;
          shown = null;
          onNews({ kind: 'control', control: null });
        }
      };
      all.add(frames);
      session.onClosed(() => {
        all.delete(frames);
        forget([...frames.values()]);
      });
      session.on('Runtime.executionContextCreated', ({ context }) => {
        if (context.name !== WORLD) return;
        const frame = { process, contextId: context.id, id: context.auxData?.frameId };
        frames.set(context.id, frame);
        if (!focused) showCaret(frame);
      });
      session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
        const frame = frames.get(executionContextId);
        if (frame) forget([frame]);
      });
      session.on('Runtime.executionContextsCleared', () => forget([...frames.values()]));
      session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
        const frame = frames.get(executionContextId);
        if (name !== BINDING || !frame) return;
        const news = JSON.parse(payload) as FrameNews;
        // Fails when the frame has just gone.
        void inTurn(() => take(news, frame).catch(() => {}));
      });
      void Promise.all([
        session.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD }),
        session.send('Page.addScriptToEvaluateOnNewDocument', {
          source: SOURCE,
          worldName: WORLD,
          runImmediately: true,
        }),
      ]).catch(() => {});
    },
    async choose(id, value) {
      if (shown?.id !== id) return;
      const { frame, idThere } = shown;
      shown = null;
      await run(frame, `webFrame.choose(${idThere}, ${JSON.stringify(value)})`, true);
    },
    focus(now) {
      if (focused === now) return;
      focused = now;
      for (const frames of all) for (const frame of frames.values()) showCaret(frame);
    },
  };
}

function moved<Place extends ViewPoint>(place: Place, by: ViewPoint): Place {
  return { ...place, x: place.x + by.x, y: place.y + by.y };
}
