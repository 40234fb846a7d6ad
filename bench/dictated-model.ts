import { once } from 'node:events';
import { createCompletionWriter } from '../stand-ins/box/language-model/stream-answer.ts';
import { startLocalServer } from '../stand-ins/local-server.ts';

export type DictatedAnswer = Pick<ReturnType<typeof createCompletionWriter>, 'write' | 'end'>;

/** A language model that writes what it is told, when it is told. */
export async function serveDictatedModel() {
  const questions = new EventTarget();
  const server = await startLocalServer({
    port: 0,
    routes: {
      'POST /chat/completions': () => (response) =>
        questions.dispatchEvent(
          new CustomEvent('question', { detail: createCompletionWriter(response, 'dictated', 100) }),
        ),
    },
  });
  return {
    /** Has the practice server ask this model. */
    env: { STAND_MODEL_URL: server.origin, STAND_MODEL_KEY: 'bench', STAND_MODEL_NAME: 'dictated' },
    async nextQuestion(): Promise<DictatedAnswer> {
      const [{ detail }] = await once(questions, 'question');
      return detail;
    },
    close: server.close,
  };
}
