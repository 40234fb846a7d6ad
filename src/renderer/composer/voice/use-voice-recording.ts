import { useEffect, useEffectEvent, useLayoutEffect, useState } from 'react';
import { useSelected } from '../../state/observable.ts';
import { createDictation, type Dictation } from './dictation.ts';
import { type LevelTrack, pushLevel } from './level-track.ts';

/** Lets the person speak instead of typing. Without a dictation that outlives the field, it has its own. */
export function useVoiceRecording(receive: (words: string) => void, lasting?: Dictation): Dictation {
  const [own] = useState(() => lasting ?? createDictation());
  const dictation = lasting ?? own;
  const take = useEffectEvent(receive);
  useLayoutEffect(() => dictation.enter((words) => take(words)), [dictation]);
  return dictation;
}

const FRAME_MS = 60;

const SILENCE = { track: [] as LevelTrack, elapsedMs: 0 };

/** How loud the running recording was, and how long it is. */
export function useRecordingProgress(dictation: Dictation): { readonly track: LevelTrack; readonly elapsedMs: number } {
  const [progress, setProgress] = useState(SILENCE);
  useEffect(() => {
    const timer = setInterval(() => {
      setProgress(({ track }) => ({ track: pushLevel(track, dictation.level()), elapsedMs: dictation.elapsedMs() }));
    }, FRAME_MS);
    return () => clearInterval(timer);
  }, [dictation]);
  return progress;
}

export const usePhase = (dictation: Dictation) => useSelected(dictation, ({ phase }) => phase);
