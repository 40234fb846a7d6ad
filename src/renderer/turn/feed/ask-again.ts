import { focusComposer } from '../../kit/focus-composer.ts';
import { useMessage, useThreadRuntime } from '../../thread-runtime/use-thread.ts';
import { isSummaryAlone } from '../messages/answer-part.ts';
import { failureOf } from '../status/status-wording.ts';
import { withWholeThread } from './missing-messages.tsx';

export const ASK_AGAIN = 'Сгенерировать заново';

/** The answer has failed with the advice to press this button, which then stands beside the advice, with its words. */
export const useAdvisedToAskAgain = (): boolean =>
  useMessage(({ status }) => failureOf(status).text.includes(`«${ASK_AGAIN}»`));

/**
 * Has the current answer written again; null where it follows an older variant, and where there is none but a summary. The pressed button disappears, so the
 * focus goes to the composer.
 */
export function useReload(): (() => void) | null {
  const { thread } = useThreadRuntime();
  const id = useMessage((message) => message.id);
  const goesOn = useGoesOn(2);
  const isSummary = useMessage(isSummaryAlone);
  if (!goesOn || isSummary) return null;
  const reload = () => {
    thread.reload(id);
    focusComposer();
  };
  return () => void withWholeThread(thread, reload);
}

/** False where the current message, or the one so many places before it, belongs to an older variant. */
export function useGoesOn(placesBefore: number): boolean {
  const id = useMessage((message) => message.id);
  return useThreadRuntime().thread.goesOn(id, placesBefore);
}
