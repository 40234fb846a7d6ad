import { randomUUID } from 'node:crypto';
import type { Dispose } from '../listeners.ts';
import { type Base64, createFrameJoiner, createMessageCutter, type Message } from '../messages/message-frames.ts';
import { createOutbox } from '../messages/outbox.ts';
import runtime from '../page/channel-runtime.ts?script';
import type { Page } from '../page.ts';
import type { ProtocolSession } from './devtools-connection.ts';

/** The channels' end of one page. */
export interface ChannelLink {
  push: Page['push'];
  /** Fails every request that still waits for this page. */
  dispose: Dispose;
}

interface LinkedPageNeeds {
  readonly session: ProtocolSession;
  readonly bridge: string;
  readonly onDocument: (document: LinkedDocument) => void;
  readonly onMessage: (document: LinkedDocument, message: Message, value: unknown) => void;
  readonly onFault: (error: unknown) => void;
}

/** Links each document that the page's top frame shows, one after the other. */
export async function linkChannels({
  session,
  bridge,
  onDocument,
  onMessage,
  onFault,
}: LinkedPageNeeds): Promise<ChannelLink> {
  const secret = randomUUID().replaceAll('-', '');
  const binding = `send_${secret}`;
  const receiver = `receive_${secret}`;
  let current: { readonly contextId: number; readonly document: LinkedDocument } | null = null;

  function leaveDocument() {
    current?.document.leave();
    current = null;
  }

  const { frameTree } = await session.send('Page.getFrameTree');
  const stops = [
    session.on('Runtime.executionContextCreated', ({ context }) => {
      if (!context.auxData?.isDefault || context.auxData.frameId !== frameTree.frame.id) return;
      leaveDocument();
      const document = createLinkedDocument({
        session,
        uniqueContextId: context.uniqueId,
        receiver,
        onMessage: (message, value) => onMessage(document, message, value),
      });
      current = { contextId: context.id, document };
      onDocument(document);
    }),
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      if (executionContextId === current?.contextId) leaveDocument();
    }),
    session.on('Runtime.executionContextsCleared', leaveDocument),
    session.on('Inspector.targetCrashed', leaveDocument),
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name !== binding || executionContextId !== current?.contextId) return;
      try {
        current.document.take(payload);
      } catch (error) {
        onFault(error);
      }
    }),
    session.onClosed(leaveDocument),
  ];
  await Promise.all([
    session.send('Page.enable'),
    session.send('Runtime.enable'),
    session.send('Runtime.addBinding', { name: binding }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: documentScript(binding, receiver, bridge) }),
  ]);

  return {
    push(channel, payload, taken) {
      if (current) current.document.post({ kind: 'push', channel }, payload, taken);
      else taken?.();
    },
    dispose() {
      current?.document.post({ kind: 'closed' });
      leaveDocument();
      for (const stop of stops) stop();
    },
  };
}

/**
 * Runs in every frame before the page's scripts. A constant at the top of a script can be used by whoever knows its
 * name, and page scripts can't list such names: so only this process reaches the receiver.
 */
function documentScript(binding: string, receiver: string, bridge: string): string {
  return `'use strict';
const ${receiver} = ((send) => {
  delete globalThis.${binding};
  return window === top ? ${runtime}.openChannels(send, ${bridge}) : null;
})(globalThis.${binding});`;
}

export interface LinkedDocument {
  /** Throws when the value can't be sent; does nothing when the document is gone. `taken` is called in either case. */
  post(message: Message, value?: unknown, taken?: () => void): void;
  /** Takes a frame that the document has sent. */
  take(frame: string): void;
  /** Nothing leaves for the document any more. */
  leave(): void;
}

interface LinkedDocumentNeeds {
  readonly session: ProtocolSession;
  /** Unlike the number in its events, it can't mean a document of another process. */
  readonly uniqueContextId: string;
  /** What takes our frames in the page. */
  readonly receiver: string;
  readonly onMessage: (message: Message, value: unknown) => void;
}

const base64: Base64 = {
  encode: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  decode: (text) => new Uint8Array(Buffer.from(text, 'base64')),
};

/** The channels' end of one document, from its first script to its last. */
function createLinkedDocument({ session, uniqueContextId, receiver, onMessage }: LinkedDocumentNeeds): LinkedDocument {
  const join = createFrameJoiner(base64);
  let gone = false;

  async function write(frame: string): Promise<boolean> {
    if (gone) return false;
    try {
      await session.send('Runtime.evaluate', {
        // Strict, so that no page script called from here can find the receiver's name.
        expression: `'use strict'; ${receiver}(${JSON.stringify(frame)})`,
        uniqueContextId,
      });
      return true;
    } catch {
      return false;
    }
  }

  const post = createOutbox({
    cut: createMessageCutter(base64),
    write: (frame, taken) => void write(frame).then(taken),
    writePiece: write,
    // An answer and a push may build on each other; two answers don't.
    inOrder: (earlier, later) =>
      later.kind === 'push' || (earlier.kind === 'push' && (later.kind === 'answer' || later.kind === 'failure')),
  });

  return {
    post(message, value, taken) {
      if (gone) taken?.();
      else post(message, value, taken);
    },
    take(frame) {
      const joined = join(frame);
      if (joined) onMessage(joined.message, joined.value);
      else post({ kind: 'taken' });
    },
    leave() {
      gone = true;
    },
  };
}
