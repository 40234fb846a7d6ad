import type { ProtocolConnection, ProtocolSession } from './devtools-connection.ts';

/** The frames of a page that share a process: others of the page can lie around them and in them. */
export interface FrameProcess {
  readonly session: ProtocolSession;
  readonly outermostFrameId: string;
  readonly parent: FrameProcess | null;
}

/** A page, as the protocol knows it. */
export interface PageTarget {
  readonly session: ProtocolSession;
  /** Also the id of its main frame. */
  readonly targetId: string;
  readonly connection: ProtocolConnection;
}

interface PageFrames extends PageTarget {
  /** Called for the page, then for each of its frames that has a process of its own. What it sends comes before any script. */
  readonly enter: (process: FrameProcess) => void;
}

/** Settles when the page runs: one that is sent elsewhere sooner can crash. */
export function followFrameProcesses({ session: top, targetId, connection, enter }: PageFrames): Promise<unknown> {
  const follow = (process: FrameProcess): Promise<unknown> => {
    const { session } = process;
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const inner = connection.session(sessionId);
      // Chromium holds dedicated workers back, too, and without this filter it would tell nobody.
      if (targetInfo.type === 'worker') inner.send('Runtime.runIfWaitingForDebugger').catch(() => {});
      else void follow({ session: inner, outermostFrameId: targetInfo.targetId, parent: process });
    });
    // They run in the order in which they are sent; a frame that is gone before the last one needs none of them.
    const send: ProtocolSession['send'] = (...command) => {
      const answer = session.send(...command);
      answer.catch(() => {});
      return answer;
    };
    void send('Page.enable');
    void send('Runtime.enable');
    enter(process);
    void send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'iframe' }, { type: 'worker' }],
    });
    return send('Runtime.runIfWaitingForDebugger').catch(() => {});
  };
  return follow({ session: top, outermostFrameId: targetId, parent: null });
}

/** Where a frame's upper left corner lies in the page. */
export async function framePosition(frameId: string, process: FrameProcess): Promise<{ x: number; y: number }> {
  const position = { x: 0, y: 0 };
  let id = frameId;
  for (let host: FrameProcess | null = process; host; host = host.parent) {
    if (id !== host.outermostFrameId) {
      const { backendNodeId } = await host.session.send('DOM.getFrameOwner', { frameId: id });
      const { model } = await host.session.send('DOM.getBoxModel', { backendNodeId });
      position.x += model.content[0] ?? 0;
      position.y += model.content[1] ?? 0;
    }
    id = host.outermostFrameId;
  }
  return position;
}
