import type { PageReport } from '../messages/page-report.ts';
import guard from '../page/page-guard.ts?script';
import { type FrameProcess, followFrameProcesses, framePosition } from './frame-processes.ts';
import type { OpenedPage } from './page-browser.ts';

const WORLD = 'platform';
const BINDING = 'tellPlatform';
const GUARD_SOURCE = `globalThis.pageGuard = ${guard}.guardPage((report) => ${BINDING}(JSON.stringify(report)));`;

/** The platform's own world in a page: it sees the same document as the page's scripts, but none of their names. */
export interface PageWorld {
  /** In the top frame; waits for the next document while there is none. */
  evaluate(expression: string): Promise<unknown>;
  /** Where the files lie that the person has dropped on the top frame. */
  droppedFiles(): Promise<readonly string[]>;
  /** Runs in every frame of now and in every later one, where `pageGuard` is what guards the frame. */
  configureGuard(expression: string): void;
}

interface PageWorldNeeds {
  readonly opened: OpenedPage;
  readonly onReport: (report: PageReport) => void;
}

interface FrameWorld {
  readonly process: FrameProcess;
  readonly frameId: string;
  readonly contextId: number;
}

interface Waiting {
  readonly resolve: (top: FrameWorld) => void;
  readonly reject: (error: Error) => void;
}

export function createPageWorld({ opened, onReport }: PageWorldNeeds): PageWorld {
  const frames = new Set<FrameWorld>();
  let top: FrameWorld | null = null;
  let waitingForTop: Waiting[] = [];
  let gone = false;
  let configuration = '0';

  // The gesture lets a document object to being closed; Chromium ignores one that nobody has touched.
  const configure = ({ process, contextId }: FrameWorld) =>
    process.session
      .send('Runtime.evaluate', { expression: configuration, contextId, userGesture: true })
      .catch(() => {});

  function take(report: PageReport, contextId: number, process: FrameProcess): void {
    if (report.kind !== 'context-menu') {
      onReport(report);
      return;
    }
    const frame = [...frames].find((known) => known.process === process && known.contextId === contextId);
    if (!frame) return;
    framePosition(frame.frameId, process).then(
      ({ x, y }) => onReport({ ...report, x: report.x + x, y: report.y + y }),
      () => {}, // The frame has just gone.
    );
  }

  function enter(process: FrameProcess): void {
    const { session } = process;
    const forget = (isGone: (frame: FrameWorld) => boolean) => {
      for (const frame of frames) if (frame.process === process && isGone(frame)) frames.delete(frame);
      if (top && !frames.has(top)) top = null;
    };
    session.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.name !== WORLD) return;
      const frame = { process, frameId: context.auxData?.frameId, contextId: context.id };
      frames.add(frame);
      void configure(frame);
      if (frame.frameId !== opened.targetId) return;
      top = frame;
      for (const { resolve } of waitingForTop) resolve(frame);
      waitingForTop = [];
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) =>
      forget(({ contextId }) => contextId === executionContextId),
    );
    session.on('Runtime.executionContextsCleared', () => forget(() => true));
    session.onClosed(() => forget(() => true));
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name === BINDING) take(JSON.parse(payload) as PageReport, executionContextId, process);
    });
    // They run in this order; a frame that is gone before the last one needs none of them.
    void Promise.all([
      session.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: GUARD_SOURCE,
        worldName: WORLD,
        runImmediately: process.parent !== null,
      }),
    ]).catch(() => {});
  }

  void followFrameProcesses({ ...opened, connection: opened.browser.connection, enter });
  opened.session.onClosed(() => {
    gone = true;
    for (const { reject } of waitingForTop) reject(new Error('The page is gone'));
    waitingForTop = [];
  });

  return {
    async evaluate(expression) {
      if (gone) throw new Error('The page is gone');
      const { process, contextId } =
        top ?? (await new Promise<FrameWorld>((resolve, reject) => waitingForTop.push({ resolve, reject })));
      const { result, exceptionDetails } = await process.session.send('Runtime.evaluate', {
        expression,
        contextId,
        awaitPromise: true,
        returnByValue: true,
      });
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
      return result.value;
    },
    async droppedFiles() {
      if (!top) return [];
      const { process, contextId } = top;
      const { session } = process;
      const { result: list } = await session.send('Runtime.evaluate', {
        expression: 'pageGuard.takeDropped()',
        contextId,
      });
      if (!list.objectId) return [];
      const { result: entries } = await session.send('Runtime.getProperties', {
        objectId: list.objectId,
        ownProperties: true,
      });
      const files = entries.flatMap(({ value }) => (value?.className === 'File' && value.objectId) || []);
      const found = await Promise.all(files.map((objectId) => session.send('DOM.getFileInfo', { objectId })));
      // Without a path it is a file that a page has made.
      return found.map(({ path }) => path).filter((path) => path !== '');
    },
    configureGuard(expression) {
      configuration = expression;
      for (const frame of frames) void configure(frame);
    },
  };
}
