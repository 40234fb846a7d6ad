import type { AnswerOf, ArgumentsOf, PageCommandName, PageMessage, PagePart } from '../commands/page-commands.ts';
import { callRuntime } from './call-runtime.ts';
import { startRuntime } from './page-runtime.ts';

export interface TestRuntime {
  /** Fails as the main process's call does. */
  ask<Name extends PageCommandName>(name: Name, args: ArgumentsOf<Name>): Promise<AnswerOf<Name>>;
  /** What the page told unasked, oldest first. */
  readonly messages: PageMessage[];
}

/** Starts parts in the test's own document: once a test file, as they stay for the document's life. */
export function startTestRuntime(...parts: PagePart[]): TestRuntime {
  const messages: PageMessage[] = [];
  Object.assign(globalThis, { testBinding: (text: string) => messages.push(JSON.parse(text)) });
  startRuntime('testBinding', parts);
  return {
    messages,
    async ask(name, args) {
      const answer = await callRuntime(name, args);
      if (answer.kind !== 'ok') throw new Error(answer.kind === 'error' ? answer.error : 'No scripts in the page');
      return answer.value;
    },
  };
}
