/*
 * Builds a document's table of commands, lets the parts fill it in the order given, then reports
 * the page as ready through the binding.
 */
import type { PageMessage, PagePart, PageRuntime } from '../commands/page-commands.ts';
import { definePageGlobal, pageGlobal } from './page-globals.ts';

/** Gives the document its commands, once: a second call changes nothing and keeps the state of every part. */
export function startRuntime(binding: string, parts: readonly PagePart[]): void {
  if (pageGlobal('__orvanta')) return;
  const commands = new Map<string, (args: never) => unknown>();
  const post = (message: PageMessage) => {
    const send = (globalThis as Record<string, unknown>)[binding];
    // Without a function under the binding's name the message is dropped silently.
    if (typeof send === 'function') send(JSON.stringify(message));
  };
  const runtime: PageRuntime = {
    command: (name, run) => void commands.set(name, run),
    post,
    async bridge(name, args) {
      // As the method is async, an unknown name rejects the promise instead of throwing at the
      // caller.
      const run = commands.get(name);
      if (!run) throw new Error(`Unknown spirit command: ${name}`);
      return run(args as never) as never;
    },
  };
  // Defined before the parts run, so that they can already look it up.
  definePageGlobal('__orvanta', runtime);
  runtime.command('ping', () => 'pong');
  for (const part of parts) part(runtime);
  post({ kind: 'page-ready', url: location.href, top: window === top });
}
