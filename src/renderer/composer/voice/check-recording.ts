/*
 * Checks a recording against the limits of the transcription contract and puts a refusal into
 * words for the person. rejectRecording stops at the first broken rule, and what it gives, unless
 * null, is the key for rejectionMessage.
 */
import {
  TRANSCRIPTION_MAX_AUDIO_BYTES,
  TRANSCRIPTION_MAX_DURATION_MS,
  transcriptionAudioMimeTypes,
} from '../../../contract/transcription.ts';

type Rejection = 'empty' | 'unsupported_type' | 'too_long' | 'too_large';

/**
 * The text for too_long spells out ten minutes, so it has to change together with the limit.
 */
const REJECTION_MESSAGE: Readonly<Record<Rejection, string>> = {
  empty: 'Запись не получилась — ничего не услышал.',
  unsupported_type: 'Этот формат записи не поддерживается.',
  too_long: 'Запись длиннее десяти минут. Скажите короче.',
  too_large: 'Запись слишком большая. Скажите короче.',
};

interface RecordingFacts {
  readonly byteLength: number;
  readonly durationMs: number;
  readonly mime: string;
}

/** Why the server would not take a recording; null when it would. */
export function rejectRecording({ byteLength, durationMs, mime }: RecordingFacts): Rejection | null {
  if (byteLength === 0 || durationMs <= 0) return 'empty';
  // Parameters and letter case don't count: 'audio/webm;codecs=opus' is compared as 'audio/webm'.
  const type = mime.split(';', 1)[0]?.trim().toLowerCase();
  if (!transcriptionAudioMimeTypes.some((accepted) => accepted === type)) return 'unsupported_type';
  if (durationMs > TRANSCRIPTION_MAX_DURATION_MS) return 'too_long';
  return byteLength > TRANSCRIPTION_MAX_AUDIO_BYTES ? 'too_large' : null;
}

export function rejectionMessage(rejection: Rejection): string {
  return REJECTION_MESSAGE[rejection];
}
