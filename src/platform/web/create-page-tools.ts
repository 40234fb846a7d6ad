/*
 * Drives one page over the DevTools protocol: runs expressions in a separate script world of its
 * frames, sends input, takes pictures and follows requests. Preparation starts as soon as the
 * tools are created, and the methods wait for ready before they talk to the page. Event handlers
 * keep processes, worlds and openRequests up to date, and the methods read them. inTime limits the
 * waiting, so that a hanging page ends in PageTimedOut.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import type { ProtocolSession } from '../chromium/devtools-connection.ts';
import { type FrameProcess, followFrameProcesses, type PageTarget } from '../chromium/frame-processes.ts';
import { keyEvent, pointerEvent } from './hands/input-events.ts';
import { type PageScripts, PageTimedOut, type PageTools, type RunInFrame, type SendToolCommand } from './page-tools.ts';

const PATIENCE_MS = 15_000;
const CLICKS = new Set(['click', 'mousedown', 'mouseup', 'pointerdown', 'pointerup']);
const PROBES = 'click-probes';
/** Pictures and the like change nothing by themselves. */
const ASKED_BY_SCRIPTS = /^(?:XHR|Fetch|Script|Document)$/;

interface PageToolsNeeds extends Pick<PageTools, 'holdPicture' | 'beforePerson'> {
  readonly scripts: PageScripts;
  /** A conversation of their own: what they switch on there, nobody else hears. */
  readonly target: Promise<PageTarget>;
  capture(picture: Protocol.Page.CaptureScreenshotRequest): Promise<string>;
}

export function createPageTools({ scripts, target, capture, ...given }: PageToolsNeeds): PageTools {
  const { world: worldName, source, binding: name, onTold } = scripts;
  const processes = new Set<FrameProcess>();
  /** The tools' world in the present document of each frame, by the frame's id. */
  const worlds = new Map<string, string>();

  const enter = (process: FrameProcess) => {
    const { session } = process;
    processes.add(process);
    session.onClosed(() => processes.delete(process));
    // The handlers are in place before the commands below go out, so no event that these cause is
    // missed.
    session.on('Runtime.bindingCalled', (call) => {
      if (call.name === name) onTold(call.payload);
    });
    session.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.name === worldName) worlds.set(context.auxData?.frameId, context.uniqueId);
    });
    // A jump to an anchor keeps its document, and so its world. The pattern ignores case to match
    // "historySameDocument" as well as "sameDocument".
    session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      // An old document may live on for the way back, and would never answer.
      if (!/sameDocument/i.test(navigationType)) worlds.delete(frameId);
    });
    // runImmediately also brings the source into documents that are already there; later ones get
    // it before their own scripts.
    void Promise.all([
      session.send('Runtime.addBinding', { name, executionContextName: worldName }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source, worldName, runImmediately: true }),
    ]).catch(() => {}); // The frame has gone before its first script.
  };
  // Ids of requests that have begun and neither finished nor failed. A redirect keeps its id and
  // so counts once.
  const openRequests = new Set<string>();
  const begin = async () => {
    const opened = await target;
    const { session } = opened;
    session.on('Network.requestWillBeSent', ({ requestId, type = '' }) => {
      if (ASKED_BY_SCRIPTS.test(type)) openRequests.add(requestId);
    });
    session.on('Network.loadingFinished', ({ requestId }) => openRequests.delete(requestId));
    session.on('Network.loadingFailed', ({ requestId }) => openRequests.delete(requestId));
    await followFrameProcesses({ ...opened, enter });
    return opened;
  };
  const ready = begin();
  // Whoever asks for something hears of it.
  ready.catch(() => {});

  // Two limits apply: the browser stops an expression that keeps running, and inTime also ends the
  // wait for a promise that never settles or a page that doesn't answer.
  const runIn =
    (session: ProtocolSession, frameId: string): RunInFrame =>
    (expression, timeoutMs = PATIENCE_MS) =>
      inTime(timeoutMs, async () => {
        const evaluate = (world: { readonly contextId: number } | { readonly uniqueContextId: string }) =>
          session.send('Runtime.evaluate', {
            ...{ ...world, expression, returnByValue: true, awaitPromise: true, timeout: timeoutMs },
          });
        // Nothing is stored here, as only the executionContextCreated handler fills worlds.
        const create = async () => {
          const created = await session.send('Page.createIsolatedWorld', { frameId, worldName });
          return evaluate({ contextId: created.executionContextId });
        };
        const uniqueContextId = worlds.get(frameId);
        // The document may have gone without a word yet: then nothing has run.
        const { result, exceptionDetails } = await (uniqueContextId === undefined
          ? create()
          : evaluate({ uniqueContextId }).catch((error: Error) => {
              // Other errors are passed on: the expression may have run by then, and a second run
              // could repeat its effects.
              if (error.message.includes('uniqueContextId not found')) return create();
              throw error;
            }));
        // With awaitPromise, a rejected promise is reported here just like a thrown error. Thrown
        // values that have no description leave only the general text.
        if (!exceptionDetails) return result.value;
        throw new Error(
          `Script failed in the page: ${exceptionDetails.exception?.description ?? exceptionDetails.text}`,
        );
      });
  const send: SendToolCommand = (...command) => inTime(PATIENCE_MS, async () => (await ready).session.send(...command));

  return {
    run: (expression, timeoutMs = PATIENCE_MS) =>
      // A page that hangs already lets nobody begin either.
      inTime(timeoutMs, async () => {
        const { session, targetId } = await ready;
        // Chromium gives a page's target the same id as its main frame, so it serves as the frame
        // id.
        return runIn(session, targetId)(expression, timeoutMs);
      }),
    frames: (timeoutMs = PATIENCE_MS) =>
      inTime(timeoutMs, async () => {
        await ready;
        // Gives one function per frame and runs nothing in them yet. If one process can't list its
        // frames, the whole call fails.
        const found = await Promise.all(
          Array.from(processes, async ({ session }) => (await framesOf(session)).map((id) => runIn(session, id))),
        );
        return found.flat();
      }),
    // Covers the page's own session only, whereas frames asks each known process.
    frameIds: () => inTime(PATIENCE_MS, async () => framesOf((await ready).session)),
    send,
    hearsClicks: (nodeId) =>
      inTime(PATIENCE_MS, async () => {
        const { session } = await ready;
        const { object } = await session.send('DOM.resolveNode', { nodeId, objectGroup: PROBES });
        try {
          if (!object.objectId) return false;
          const { objectId } = object;
          // Depth 0 looks at the node alone: a listener on a parent that waits for bubbling clicks
          // doesn't count.
          const { listeners } = await session.send('DOMDebugger.getEventListeners', { objectId, depth: 0 });
          return listeners.some(({ type }) => CLICKS.has(type));
        } finally {
          // The handle would keep the node in memory. The release isn't awaited, so it can't delay
          // or spoil the answer.
          session.send('Runtime.releaseObjectGroup', { objectGroup: PROBES }).catch(() => {}); // The page has gone.
        }
      }),
    openRequests: () =>
      inTime(PATIENCE_MS, async () => {
        const { session } = await ready;
        // Requests are reported only from here on. The zero sizes keep the browser from storing
        // bodies, since just the ids are used. The caller gets the live set, which goes on
        // changing.
        await session.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0, maxPostDataSize: 0 });
        return openRequests;
      }),
    async input(input) {
      const { session } = await ready;
      if (input.kind === 'pointer') await session.send('Input.dispatchMouseEvent', pointerEvent(input));
      else if (input.kind === 'key') await session.send('Input.dispatchKeyEvent', keyEvent(input, input.commands));
      else await session.send('Input.insertText', { text: input.text });
    },
    async capture({ quality, maxWidth }) {
      const size = '[innerWidth, innerHeight, devicePixelRatio, scrollX, scrollY]';
      const { session, targetId } = await ready;
      const [width, height, ratio, x, y] = (await runIn(session, targetId)(size)) as PageMeasures;
      // Only ever shrinks. A page 1280 wide at ratio 2 has 2560 pixels; with maxWidth 1280 the
      // scale is 0.5 and the picture 1280 wide.
      const scale = Math.min(1, maxWidth / (width * ratio));
      // The clip is measured from the top of the document, so the scroll position is its corner.
      const picture = { format: 'jpeg', quality, clip: { x, y, width, height, scale } } as const;
      // This is the function handed to createPageTools, not the method around it.
      const data = await inTime(PATIENCE_MS, () => capture(picture));
      return {
        jpeg: Buffer.from(data, 'base64'),
        width: Math.round(width * ratio * scale),
        height: Math.round(height * ratio * scale),
        viewport: { width, height },
      };
    },
    rest() {
      // Once Network is off, no event would take the remaining ids out.
      openRequests.clear();
      // Sent one by one, so that a failure of one doesn't keep the others from being sent. Nobody
      // waits for them.
      for (const method of ['Accessibility.disable', 'DOM.disable', 'Network.disable'] as const) {
        ready.then(({ session }) => session.send(method)).catch(() => {}); // The page has gone, or it was never on.
      }
    },
    ...given,
  };
}

/**
 * The order must match the list that capture evaluates.
 */
type PageMeasures = readonly [width: number, height: number, ratio: number, scrolledX: number, scrolledY: number];

async function framesOf(session: ProtocolSession): Promise<readonly string[]> {
  // A frame comes before the frames inside it.
  const idsOf = ({ frame, childFrames = [] }: Protocol.Page.FrameTree): string[] => [
    frame.id,
    ...childFrames.flatMap(idsOf),
  ];
  const { frameTree } = await session.send('Page.getFrameTree');
  return idsOf(frameTree);
}

/**
 * Running out of time ends only the waiting: the work itself isn't called off and may still take
 * effect. The timer doesn't keep the process alive.
 */
async function inTime<Value>(timeoutMs: number, work: () => Promise<Value>): Promise<Value> {
  const over = new AbortController();
  const late = wait(timeoutMs, null, { ref: false, signal: over.signal }).then(() => {
    throw new PageTimedOut();
  });
  // It is called off when the work is done first.
  late.catch(() => {});
  try {
    return await Promise.race([work(), late]);
  } finally {
    // Aborting makes the timer's promise reject, which would go unhandled without the empty catch
    // above.
    over.abort();
  }
}
