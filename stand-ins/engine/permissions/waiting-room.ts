interface Request {
  readonly id: string;
  readonly sessionID: string;
}

interface Waiting<Asked, Answer> {
  readonly directory: string;
  readonly request: Asked;
  answer(answer: Answer): void;
  refuse(reason: unknown): void;
}

/** Where calls stand still until a person answers. */
export interface WaitingRoom<Asked, Answer> {
  /** Fails with the abort's reason when the turn is stopped. */
  wait(directory: string, request: Asked, abort: AbortSignal): Promise<Answer>;
  pending(directory: string): readonly Asked[];
  /** Takes the request out, for an answer or a refusal. */
  take(id: string): Waiting<Asked, Answer> | undefined;
  /** Nobody will answer a conversation that is gone. */
  drop(sessionID: string): void;
}

/** `onGivenUp` is told of every request that leaves without a person's word. */
export function createWaitingRoom<Asked extends Request, Answer>(
  onGivenUp: (directory: string, request: Asked) => void,
): WaitingRoom<Asked, Answer> {
  const waiting = new Map<string, Waiting<Asked, Answer>>();
  const take = (id: string) => {
    const asked = waiting.get(id);
    waiting.delete(id);
    return asked;
  };
  const giveUp = (id: string, reason: unknown) => {
    const asked = take(id);
    if (!asked) return;
    onGivenUp(asked.directory, asked.request);
    asked.refuse(reason);
  };

  return {
    async wait(directory, request, abort) {
      const answered = new Promise<Answer>((answer, refuse) => {
        waiting.set(request.id, { directory, request, answer, refuse });
      });
      const stop = () => giveUp(request.id, abort.reason);
      abort.addEventListener('abort', stop, { once: true });
      return answered.finally(() => abort.removeEventListener('abort', stop));
    },
    pending: (directory) =>
      [...waiting.values()].filter((asked) => asked.directory === directory).map(({ request }) => request),
    take,
    drop(sessionID) {
      for (const { request } of [...waiting.values()]) {
        if (request.sessionID === sessionID) giveUp(request.id, new Error('The conversation was deleted.'));
      }
    },
  };
}
