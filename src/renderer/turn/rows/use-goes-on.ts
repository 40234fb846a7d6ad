import { useMessage, useThreadRuntime } from '../../thread-runtime/use-thread.ts';

/** False where the current message, or the one so many places before it, belongs to an older variant. */
export function useGoesOn(placesBefore: number): boolean {
  const id = useMessage((message) => message.id);
  return useThreadRuntime().thread.goesOn(id, placesBefore);
}
