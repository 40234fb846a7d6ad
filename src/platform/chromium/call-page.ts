/*
 * Calls a global function of the page with one argument that may be too long for a single message.
 * An empty array made in the page collects the pieces of the argument's JSON text; the last call
 * joins and parses them and passes the value on.
 */
import type { ProtocolSession } from './devtools-connection.ts';

const TAKE = 'function (piece) { this.push(piece); }';
const CALL = 'function (name) { return globalThis[name](JSON.parse(this.join(""))); }';

/** Runs among the page's own scripts. They gather the argument piece by piece: one long message holds both sides up. */
export async function callPage(
  session: ProtocolSession,
  name: string,
  argument: AsyncIterable<string> | Iterable<string>,
): Promise<unknown> {
  const { result: pieces } = await session.send('Runtime.evaluate', { expression: '[]' });
  const run = async (functionDeclaration: string, value: string) => {
    const { result, exceptionDetails } = await session.send('Runtime.callFunctionOn', {
      ...(pieces.objectId && { objectId: pieces.objectId }),
      functionDeclaration,
      arguments: [{ value }],
      awaitPromise: true,
      returnByValue: true,
    });
    // What the page throws arrives as details in an ordinary answer, so it is made a rejection
    // here.
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  };
  // One after the other, since the joined text is JSON only in the order of the pieces.
  for await (const piece of argument) await run(TAKE, piece);
  return run(CALL, name);
}
