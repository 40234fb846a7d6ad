import type { OutgoingSend } from './outgoing-send.ts';

/** Refused messages wait for their chats to be opened again; a long day of them must not fill the page. */
const KEPT_REFUSED = 20;

/** By session, the latest last. A message outlives the view that sent it. */
const outgoingSends = new Map<string, OutgoingSend>();

/** The chat's message that is on its way, or was refused while nobody looked. */
export function outgoingSend(sessionID: string): OutgoingSend | null {
  return outgoingSends.get(sessionID) ?? null;
}

export function forgetSend(send: OutgoingSend): void {
  const { sessionID } = send.session;
  if (outgoingSends.get(sessionID) === send) outgoingSends.delete(sessionID);
}

export function registerSend(send: OutgoingSend): void {
  const { sessionID } = send.session;
  outgoingSends.delete(sessionID);
  outgoingSends.set(sessionID, send);
  const refused = [...outgoingSends.values()].filter(({ outcome }) => outcome !== null);
  for (const oldest of refused.slice(0, -KEPT_REFUSED)) forgetSend(oldest);
}
