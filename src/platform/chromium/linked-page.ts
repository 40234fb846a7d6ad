/*
 * Carries messages between a page's documents and this process over the protocol: a binding takes
 * frames out of the page, and a function that the document script declares takes them in. At most
 * one document is current; context events replace or drop it, and pushes go to that one alone. The
 * handlers are registered before `Runtime.enable` is sent, because enabling also reports contexts
 * that exist already.
 */
import { randomUUID } from 'node:crypto';
import type { Message } from '../messages/message.ts';
import runtime from '../page/channel-runtime.ts?script';
import { createLinkedDocument, type LinkedDocument } from './linked-document.ts';
import type { PageLink } from './page-link.ts';
import type { ProtocolSession } from './protocol.ts';

interface LinkedPageNeeds {
  readonly session: ProtocolSession;
  readonly bridge: string;
  readonly onDocument: (document: LinkedDocument) => void;
  readonly onMessage: (document: LinkedDocument, message: Message, value: unknown) => void;
  readonly onFault: (error: unknown) => void;
}

/** Links each document that the page's top frame shows, one after the other. */
export async function linkPage({
  session,
  bridge,
  onDocument,
  onMessage,
  onFault,
}: LinkedPageNeeds): Promise<PageLink> {
  // Without the dashes, since both names below stand as identifiers in the script's source.
  const secret = randomUUID().replaceAll('-', '');
  const binding = `send_${secret}`;
  const receiver = `receive_${secret}`;
  let current: { readonly contextId: number; readonly document: LinkedDocument } | null = null;

  // Marks the document as gone before forgetting it, so that a late answer to it is dropped.
  // Several events can report the same end; with nothing current, this does nothing.
  function leaveDocument() {
    current?.document.leave();
    current = null;
  }

  const { frameTree } = await session.send('Page.getFrameTree');
  const stops = [
    session.on('Runtime.executionContextCreated', ({ context }) => {
      // Subframes and isolated worlds report contexts as well; only the top frame's default one
      // holds a document to link.
      if (!context.auxData?.isDefault || context.auxData.frameId !== frameTree.frame.id) return;
      leaveDocument();
      const document = createLinkedDocument({
        session,
        uniqueContextId: context.uniqueId,
        receiver,
        onMessage: (message, value) => onMessage(document, message, value),
      });
      // Set before `onDocument` runs, so that a push from there reaches the new document.
      current = { contextId: context.id, document };
      onDocument(document);
    }),
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      if (executionContextId === current?.contextId) leaveDocument();
    }),
    session.on('Runtime.executionContextsCleared', leaveDocument),
    session.on('Inspector.targetCrashed', leaveDocument),
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      // A call can still come from a context that is no longer current; its frame must not reach
      // the next document.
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
    push: (channel, payload) => current?.document.post({ kind: 'push', channel }, payload),
    dispose() {
      // The farewell has to go first: once the document has been left, `post` drops everything.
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
  // The argument hands the binding over before the body deletes its global name. In a subframe the
  // name goes too, but the receiver is null.
  return `'use strict';
const ${receiver} = ((send) => {
  delete globalThis.${binding};
  return window === top ? ${runtime}.openChannels(send, ${bridge}) : null;
})(globalThis.${binding});`;
}
