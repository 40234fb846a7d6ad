/*
 * Holds one open question at most and turns its answer into a promise. `ask` publishes the
 * question together with an `answer` function; calling that clears the state and resolves the
 * promise with the decision.
 */
import { createObservable, type Observable } from '../../state/observable.ts';

/** What the person decides before something goes on. */
export interface Question {
  readonly title: string;
  readonly body: string;
  readonly confirmLabel: string;
  readonly cancelLabel: string;
  readonly destructive?: boolean;
}

export interface AskedQuestion extends Question {
  answer(confirmed: boolean): void;
}

export interface Questions extends Observable<{ readonly asked: AskedQuestion | null }> {
  /** A question that another one replaces counts as declined. */
  ask(question: Question): Promise<boolean>;
}

export function createQuestions(): Questions {
  const questions = createObservable<{ readonly asked: AskedQuestion | null }>({ asked: null });
  return Object.assign(questions, {
    ask(question: Question) {
      // This has to come before the new question is published: the old `answer` sets `asked` to
      // null and would wipe it.
      questions.state.asked?.answer(false);
      return new Promise<boolean>((resolve) => {
        const answer = (confirmed: boolean) => {
          questions.set({ asked: null });
          resolve(confirmed);
        };
        questions.set({ asked: { ...question, answer } });
      });
    },
  });
}
