import { messageOf } from '../../shared/message-of.ts';
import type { ArgumentsOf, PageCommandName, RuntimeAnswer } from '../commands/page-commands.ts';
import { pageGlobal } from './page-globals.ts';

/** Runs one command of the document's scripts. Small, as it is sent with every command. */
export async function callRuntime<Name extends PageCommandName>(
  name: Name,
  args: ArgumentsOf<Name>,
): Promise<RuntimeAnswer<Name>> {
  const runtime = pageGlobal('__orvanta');
  if (!runtime) return { kind: 'absent' };
  try {
    return { kind: 'ok', value: await runtime.bridge(name, args) };
  } catch (error) {
    return { kind: 'error', error: messageOf(error) };
  }
}
