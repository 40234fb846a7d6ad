import { messageOf } from '../../../shared/message-of.ts';
import type { ArgumentsOf, PageCommandName, SpiritAnswer } from '../../page-commands/page-commands.ts';
import { pageGlobal } from './page-globals.ts';

/** Runs one command of the document's scripts. Small, as it is sent with every command. */
export async function spiritBridge<Name extends PageCommandName>(
  name: Name,
  args: ArgumentsOf<Name>,
): Promise<SpiritAnswer<Name>> {
  const spirit = pageGlobal('__orvanta');
  if (!spirit) return { kind: 'absent' };
  try {
    return { kind: 'ok', value: await spirit.bridge(name, args) };
  } catch (error) {
    return { kind: 'error', error: messageOf(error) };
  }
}
