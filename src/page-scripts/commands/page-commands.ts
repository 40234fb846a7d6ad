import type { HandoffNote, NativeInput } from '../../shared/cursor-step.ts';
import type { ActingCommands } from './acting-commands.ts';
import type { CursorCommands } from './cursor-commands.ts';
import type { FormCommands } from './form-commands.ts';
import type { PageCommand } from './page-command.ts';
import type { ReadingCommands } from './reading-commands.ts';

/** Everything that the main process can ask of the scripts in a page, by name. */
export interface PageCommands extends FormCommands, ReadingCommands, ActingCommands, CursorCommands {
  readonly ping: PageCommand<Record<never, never>, 'pong'>;
}

export type PageCommandName = keyof PageCommands;
export type ArgumentsOf<Name extends PageCommandName> = PageCommands[Name]['arguments'];
export type AnswerOf<Name extends PageCommandName> = PageCommands[Name]['answer'];

/** Runs a command in the main frame of a page; fails with the page's own message. */
export type AskPage = <Name extends PageCommandName>(
  name: Name,
  args: ArgumentsOf<Name>,
  timeoutMs?: number,
) => Promise<AnswerOf<Name>>;

/** What becomes of a command. "absent": the document has no scripts yet. */
export type RuntimeAnswer<Name extends PageCommandName> =
  | { readonly kind: 'ok'; readonly value: AnswerOf<Name> }
  | { readonly kind: 'absent' }
  | { readonly kind: 'error'; readonly error: string };

/** What the scripts in a page tell unasked. */
export type PageMessage =
  | { readonly kind: 'page-ready'; readonly url: string; readonly top: boolean }
  | { readonly kind: 'spirit-at'; readonly x: number; readonly y: number }
  | ({ readonly kind: 'handoff' } & HandoffNote)
  | NativeRequest;

/** Real input that the page's scripts ask for. */
export type NativeRequest = { readonly kind: 'native'; readonly id: number } & NativeInput;

/** Gathers the commands of one document. */
export interface PageRuntime {
  command<Name extends PageCommandName>(
    name: Name,
    run: (args: ArgumentsOf<Name>) => AnswerOf<Name> | Promise<AnswerOf<Name>>,
  ): void;
  post(message: PageMessage): void;
  bridge<Name extends PageCommandName>(name: Name, args: ArgumentsOf<Name>): Promise<AnswerOf<Name>>;
}

/** Registers commands with the runtime of a page. */
export type PagePart = (runtime: PageRuntime) => void;
