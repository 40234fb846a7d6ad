import type { OpenRecording } from './microphone.ts';

/** `sending`: what was said is being written down. */
export type RecorderPhase = 'idle' | 'opening' | 'recording' | 'sending';

interface RecorderPorts {
  open(): Promise<OpenRecording>;
  send(sound: Blob, durationMs: number): Promise<void>;
  fail(error: unknown): void;
  /** The page's clock, in milliseconds. */
  now(): number;
  onPhase(phase: RecorderPhase): void;
}

/** Does one thing at a time: what doesn't fit its phase does nothing. */
export interface VoiceRecorder {
  start(): Promise<void>;
  /** Ends the recording and sends it. */
  stop(): Promise<void>;
  /** Gives up a recording, or a microphone that is being switched on. False when there is neither. */
  cancel(): boolean;
  /** Sends what was recorded before. */
  resend(sound: Blob, durationMs: number): Promise<void>;
  phaseNow(): RecorderPhase;
  level(): number;
  elapsedMs(): number;
}

export function createVoiceRecorder({ open, send, fail, now, onPhase }: RecorderPorts): VoiceRecorder {
  let phase: RecorderPhase = 'idle';
  let recording: OpenRecording | null = null;
  let startedAt = 0;
  /** One that was cancelled is known by its number when it comes after all. */
  let opening = 0;

  const enter = (next: RecorderPhase) => {
    phase = next;
    onPhase(next);
  };

  async function sendWhole(read: () => Promise<readonly [sound: Blob, durationMs: number]>) {
    enter('sending');
    try {
      await send(...(await read()));
    } catch (error) {
      fail(error);
    }
    enter('idle');
  }

  async function stop() {
    const finished = recording;
    if (!finished) return;
    recording = null;
    await sendWhole(async () => [await finished.finish(), now() - startedAt]);
  }

  return {
    async start() {
      if (phase !== 'idle') return;
      opening += 1;
      const mine = opening;
      enter('opening');
      let opened: OpenRecording;
      try {
        opened = await open();
      } catch (error) {
        if (mine === opening) enter('idle');
        return fail(error);
      }
      if (mine !== opening) return opened.discard();
      recording = opened;
      startedAt = now();
      enter('recording');
      await opened.ended;
      if (recording === opened) await stop();
    },
    stop,
    cancel() {
      if (phase !== 'opening' && phase !== 'recording') return false;
      opening += 1;
      recording?.discard();
      recording = null;
      enter('idle');
      return true;
    },
    async resend(sound, durationMs) {
      if (phase === 'idle') await sendWhole(async () => [sound, durationMs]);
    },
    phaseNow: () => phase,
    level: () => recording?.level() ?? 0,
    elapsedMs: () => (recording ? now() - startedAt : 0),
  };
}
