import { createObservable, useSelected } from '../../state/observable.ts';
import type { QuestionRequest } from '../question-request.ts';
import { type QuestionProgress, startProgress } from './question-progress.ts';

type KnownProgress = Readonly<Record<string, QuestionProgress>>;

const STORAGE_KEY = 'orvanta.question-progress';
/** Some asks end unheard, while the page is loaded anew. */
const MAX_KEPT = 50;

/** What the person has answered so far, by ask: it waits while they look at something else. */
const store = createObservable<{ readonly known: KnownProgress }>({ known: readKept() });

export function useQuestionProgress({ id, questions }: QuestionRequest) {
  const known = useSelected(store, (state) => state.known[id]);
  return {
    progress: known ?? startProgress(questions.length),
    setProgress(progress: QuestionProgress) {
      keep([...entriesBut(id), [id, progress]]);
    },
  };
}

/** An ask has ended. Gives what the person had written for it in their own words. */
export function endProgress(id: string): string {
  const progress = store.state.known[id];
  if (!progress) return '';
  keep(entriesBut(id));
  return progress.typed.filter((text) => text.trim() !== '').join('\n\n');
}

const entriesBut = (id: string) => Object.entries(store.state.known).filter(([other]) => other !== id);

function keep(entries: readonly (readonly [string, QuestionProgress])[]): void {
  const known = Object.fromEntries(entries.slice(-MAX_KEPT));
  store.set({ known });
  try {
    // Of this window alone: no ask outlives the program, and temporary chats leave nothing behind.
    sessionStorage.setItem(STORAGE_KEY, JSON.stringify(known));
  } catch (error) {
    console.warn('The answers so far would not outlive the page:', error);
  }
}

/** From before the page was loaded anew. */
function readKept(): KnownProgress {
  try {
    return JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? '{}');
  } catch {
    return {};
  }
}
