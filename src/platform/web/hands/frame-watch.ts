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
  /** The picture under the last right click, as a data URL. */
  picture(): Promise<string | null>;
  /** Whether what the person types goes there. */
  focus(focused: boolean): void;
  /** Whether the pointer is over a number that the wheel turns. */
  overNumber(): boolean;
  /** Settles when Chromium has taken note of what the frames have told it so far. */
  heard(): Promise<unknown>;
}

/** Gathers what the frames of a page tell, with the places that they have in the page. */
export function createFrameWatch(onNews: (news: WebViewNews) => void): FrameWatch {
  /** Places take a moment to find, and what came first is told first. */
  const inTurn = createTurns();
  const all = new Map<FrameProcess, Map<number, Frame>>();
  let focused = true;
  let lastId = 0;
  let underMenu: Frame | null = null;
  let withNumber: Frame | null = null;
  let shown: { readonly id: number; readonly frame: Frame; readonly idThere: number } | null = null;

  async function take(news: FrameNews, frame: Frame): Promise<void> {
    if (news.kind === 'pointer-shape' || (news.kind === 'tooltip' && news.text === null)) {
      onNews(news);
      return;
    }
    if (news.kind === 'number-field') {
      if (news.under) withNumber = frame;
      else if (withNumber === frame) withNumber = null;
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
    if (news.kind === 'menu') underMenu = frame;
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
          if (withNumber === frame) withNumber = null;
          if (shown?.frame !== frame) continue;
          shown = null;
          onNews({ kind: 'control', control: null });
        }
      };
      all.set(process, frames);
      session.onClosed(() => {
        all.delete(process);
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
    async picture() {
      if (!underMenu) return null;
      const { process, contextId, id: frameId } = underMenu;
      const { result } = await process.session.send('Runtime.evaluate', {
        expression: 'webFrame.pictureAddress()',
        contextId,
      });
      const url = String(result.value);
      if (url.startsWith('data:')) return url;
      const { content, base64Encoded } = await process.session.send('Page.getResourceContent', { frameId, url });
      const file = Buffer.from(content, base64Encoded ? 'base64' : 'utf8');
      // Chromium knows every kind by its first bytes but the one that is text.
      const type = /^\s*</.test(file.toString('utf8', 0, 100)) ? 'image/svg+xml' : '';
      return `data:${type};base64,${file.toString('base64')}`;
    },
    focus(now) {
      if (focused === now) return;
      focused = now;
      for (const frames of all.values()) for (const frame of frames.values()) showCaret(frame);
    },
    overNumber: () => withNumber !== null,
    async heard() {
      if (all.size < 2) return;
      // A process tells everything by one road, so an answer comes after all that was said before it.
      const answers = [...all.keys()].map(({ session }) => session.send('Runtime.evaluate', { expression: '0' }));
      await Promise.allSettled(answers);
    },
  };
}

function moved<Place extends ViewPoint>(place: Place, by: ViewPoint): Place {
  return { ...place, x: place.x + by.x, y: place.y + by.y };
}
