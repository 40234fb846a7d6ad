import type { ProtocolSession } from './protocol.ts';

/** The frames of a page that share a process: others of the page can lie around them and in them. */
export interface FrameProcess {
  readonly session: ProtocolSession;
  readonly outermostFrameId: string;
  readonly parent: FrameProcess | null;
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
