import { WIRE_VERSION } from './versions.ts';

export const TRANSCRIPTION_ROUTE = '/inference/audio/transcriptions';
export const TRANSCRIPTION_PATH = `/${WIRE_VERSION}${TRANSCRIPTION_ROUTE}`;

/** Fields of the form that carries a recording. */
export const TRANSCRIPTION_FILE_FIELD = 'file';
export const TRANSCRIPTION_LANGUAGE_FIELD = 'language';
export const TRANSCRIPTION_DURATION_FIELD = 'duration_ms';

export const TRANSCRIPTION_MAX_DURATION_MS = 10 * 60 * 1000;
export const TRANSCRIPTION_AUDIO_BITS_PER_SECOND = 32_000;
/** How much bigger than the bare sound a recording may be, for its container. */
export const TRANSCRIPTION_CONTAINER_HEADROOM = 2;
export const TRANSCRIPTION_MAX_AUDIO_BYTES = Math.ceil(
  (TRANSCRIPTION_MAX_DURATION_MS / 1000) * (TRANSCRIPTION_AUDIO_BITS_PER_SECOND / 8) * TRANSCRIPTION_CONTAINER_HEADROOM,
);

export const transcriptionAudioMimeTypes = [
  'audio/flac',
  'audio/m4a',
  'audio/mp4',
  'audio/mpeg',
  'audio/mpga',
  'audio/ogg',
  'audio/wav',
  'audio/webm',
  'audio/x-m4a',
  'audio/x-wav',
] as const;
