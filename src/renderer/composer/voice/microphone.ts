import { TRANSCRIPTION_AUDIO_BITS_PER_SECOND } from '../../../contract/transcription.ts';

/** A microphone that is on. */
export interface OpenRecording {
  /** How loud it is now, from 0 to 1. */
  level(): number;
  /** Nothing more is recorded: it was finished or discarded, or the microphone is gone. */
  readonly ended: Promise<unknown>;
  /** Switches the microphone off and gives all that was recorded, also once it has ended by itself. */
  finish(): Promise<Blob>;
  /** Switches the microphone off and forgets what was recorded. */
  discard(): void;
}

const ANALYSIS_WINDOW = 1024;
/** So much speech may be lost with a crash. */
const PIECE_MS = 1000;

/** `onMore` is given all that was recorded so far, once a second. */
export async function openMicrophone(onMore: (sound: Blob) => void): Promise<OpenRecording> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  let meter: AudioContext | null = null;
  const release = () => {
    for (const track of stream.getTracks()) track.stop();
    void meter?.close();
    meter = null;
  };
  try {
    meter = new AudioContext();
    const analyser = new AnalyserNode(meter, { fftSize: ANALYSIS_WINDOW });
    meter.createMediaStreamSource(stream).connect(analyser);
    if (meter.state === 'suspended') void meter.resume();
    return { level: levelMeter(analyser), ...record(stream, onMore, release) };
  } catch (error) {
    release();
    throw error;
  }
}

function record(stream: MediaStream, onMore: (sound: Blob) => void, release: () => void): Omit<OpenRecording, 'level'> {
  const recorder = new MediaRecorder(stream, { audioBitsPerSecond: TRANSCRIPTION_AUDIO_BITS_PER_SECOND });
  let pieces: Blob[] | null = [];
  // Its type is known once it records.
  const sound = () => new Blob(pieces ?? [], { type: recorder.mimeType });
  recorder.addEventListener('dataavailable', ({ data }) => {
    if (!pieces || data.size === 0) return;
    pieces.push(data);
    onMore(sound());
  });
  // A recorder whose microphone was unplugged has ended by itself, and says nothing when it is stopped later.
  const ended = new Promise((resolve) => recorder.addEventListener('stop', resolve)).then(release);
  const stop = () => {
    if (recorder.state !== 'inactive') recorder.stop();
  };
  recorder.start(PIECE_MS);
  return {
    ended,
    async finish() {
      stop();
      await ended;
      return sound();
    },
    discard() {
      pieces = null;
      stop();
      release();
    },
  };
}

function levelMeter(analyser: AnalyserNode): () => number {
  const samples = new Uint8Array(analyser.fftSize);
  return () => {
    analyser.getByteTimeDomainData(samples);
    return levelOf(samples);
  };
}

/** Speech is far from the loudest that can be recorded. */
const LEVEL_GAIN = 4;

/** The level of 8-bit samples, whose silence is 128. */
export function levelOf(samples: Uint8Array): number {
  if (samples.length === 0) return 0;
  const sum = samples.reduce((total, sample) => total + ((sample - 128) / 128) ** 2, 0);
  return Math.min(1, Math.sqrt(sum / samples.length) * LEVEL_GAIN);
}

const REFUSED = 'Доступ к микрофону запрещён. Разрешите его для приложения и попробуйте снова.';
const MISSING = 'Микрофон не найден. Подключите его и попробуйте снова.';

const FAILURES: ReadonlyMap<unknown, string> = new Map([
  ['NotAllowedError', REFUSED],
  ['SecurityError', REFUSED],
  ['NotFoundError', MISSING],
  ['OverconstrainedError', MISSING],
  ['NotReadableError', 'Микрофон занят другой программой. Освободите его и попробуйте снова.'],
]);

export function microphoneFailureMessage(error: unknown): string {
  const name = error instanceof Error || error instanceof DOMException ? error.name : null;
  return FAILURES.get(name) ?? 'Не удалось включить микрофон.';
}
