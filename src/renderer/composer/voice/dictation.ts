import { bytesToBase64 } from '../../../contract/base64-text.ts';
import { TRANSCRIPTION_MAX_DURATION_MS } from '../../../contract/transcription.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { toast } from '../../kit/toast-store.ts';
import { bridge } from '../../page-bridge.ts';
import { createObservable, type Observable } from '../../state/observable.ts';
import { finishFirst } from '../../state/unfinished-work.ts';
import { rejectionMessage, rejectRecording } from './check-recording.ts';
import { microphoneFailureMessage, openMicrophone } from './microphone.ts';
import { createVoiceRecorder, type RecorderPhase, type VoiceRecorder } from './voice-recorder.ts';

/** What was said into the microphone. */
export interface SpokenRecording {
  readonly id: string;
  readonly sound: Blob;
  readonly durationMs: number;
}

/** One that couldn't be written down yet. */
export interface UnwrittenRecording extends SpokenRecording {
  /** Why, for the person; null while it is tried again. */
  readonly problem: string | null;
}

export interface DictationState {
  readonly phase: RecorderPhase;
  readonly unwritten: readonly UnwrittenRecording[];
}

/** Remembers sounds in case the page ends before they are written down. */
export interface RecordingMemory {
  /** Also called with more of the same sound. */
  keep(sound: SpokenRecording): void;
  forget(id: string): void;
}

/** The words that people speak into one field. It goes on when the field is drawn anew. */
export interface Dictation
  extends Observable<DictationState>,
    Pick<VoiceRecorder, 'start' | 'stop' | 'cancel' | 'level' | 'elapsedMs'> {
  /** The field is there and takes the words. What this gives is called when it goes: the microphone is off then. */
  enter(receive: (words: string) => void): () => void;
  /** Ends the recording where nobody can see any more that the microphone is on, and says so. */
  stopUnseen(): void;
  writeAgain(id: string): void;
  /** Waits no longer for what is being written down: it can be sent again later. */
  putOff(): void;
  /** The person doesn't need it any more. */
  drop(id: string): void;
  /** Takes up a sound that an earlier page has left. */
  takeUp(sound: UnwrittenRecording): void;
  /** What is remembered belongs elsewhere now. */
  keepAnew(): void;
}

interface DictationDeps {
  /** Takes the words once the field is gone; null while nothing of the field is to stay. */
  readonly takeWords?: () => ((words: string) => void) | null;
  readonly memory?: RecordingMemory;
}

/** Early enough for the whole recording to be short enough. */
const AUTOSTOP_AT_MS = TRANSCRIPTION_MAX_DURATION_MS - 5000;
/** From then on the person sees what they wait for, and can put it off. */
const LONG_WAIT_MS = 5000;
/** What is shorter is soon said again. */
const WORTH_RETURNING_MS = 5000;

const NOT_WRITTEN = 'Не удалось распознать запись.';
const FORGETFUL: RecordingMemory = { keep() {}, forget() {} };

export function createDictation({ takeWords = () => null, memory = FORGETFUL }: DictationDeps = {}): Dictation {
  const dictation = createObservable<DictationState>({ phase: 'idle', unwritten: [] });
  let receive: ((words: string) => void) | null = null;
  /** What is being recorded or written down. */
  let current: SpokenRecording | null = null;
  let autostop: ReturnType<typeof setTimeout> | undefined;
  let putOff = () => {};
  /** Each brings back something that was thrown away. */
  let offers: ReturnType<typeof toast>[] = [];
  /** Says that the words will come. */
  let wordsPromised: ReturnType<typeof toast> | null = null;

  const recorder = createVoiceRecorder({
    open() {
      const id = crypto.randomUUID();
      current = { id, sound: new Blob(), durationMs: 0 };
      return openMicrophone((sound) => {
        // The last of it comes when nothing is recorded any more.
        current = { id, sound, durationMs: recorder.elapsedMs() || (current?.durationMs ?? 0) };
        memory.keep(current);
      });
    },
    async send(sound, durationMs) {
      if (!current) return;
      const spoken = { id: current.id, sound, durationMs };
      current = spoken;
      await writeDown(spoken);
      current = null;
    },
    fail: (error) => tell(microphoneFailureMessage(error)),
    now: () => performance.now(),
    onPhase(phase) {
      dictation.set({ phase });
      clearTimeout(autostop);
      if (phase === 'recording') autostop = setTimeout(recorder.stop, AUTOSTOP_AT_MS);
    },
  });

  async function writeDown(recorded: SpokenRecording): Promise<void> {
    const { id, sound } = recorded;
    // The clock may go on while the computer sleeps. Nothing is recorded then.
    const durationMs = Math.min(recorded.durationMs, TRANSCRIPTION_MAX_DURATION_MS);
    const spoken = { id, sound, durationMs };
    const rejection = rejectRecording({ byteLength: sound.size, durationMs, mime: sound.type });
    if (rejection) {
      tell(rejectionMessage(rejection));
      return forget(id);
    }
    memory.keep(spoken);
    const longWait = setTimeout(() => keep({ ...spoken, problem: null }), LONG_WAIT_MS);
    const answer = await new Promise<Result<string>>((resolve) => {
      putOff = () => resolve(refusal('Расшифровка отложена.'));
      transcribe(spoken).then(resolve, () => resolve(refusal(NOT_WRITTEN)));
    });
    clearTimeout(longWait);
    if (!answer.ok) {
      wordsPromised?.dismiss();
      keep({ ...spoken, problem: answer.reason });
      if (!receive && takeWords()) tell(`${answer.reason} Запись ждёт в своём чате.`);
      return;
    }
    const take = receive ?? takeWords();
    take?.(answer.value);
    forget(id);
  }

  function keep(sound: UnwrittenRecording): void {
    const { unwritten } = dictation.state;
    const isKnown = unwritten.some(({ id }) => id === sound.id);
    dictation.set({
      unwritten: isKnown ? unwritten.map((known) => (known.id === sound.id ? sound : known)) : [...unwritten, sound],
    });
  }

  function forget(id: string): void {
    dictation.set({ unwritten: dictation.state.unwritten.filter((sound) => sound.id !== id) });
    memory.forget(id);
  }

  function offerBack(title: string, thrownAway: UnwrittenRecording): void {
    const bringBack = () => {
      keep(thrownAway);
      memory.keep(thrownAway);
    };
    offers.push(toast({ title, action: { label: 'Вернуть', onClick: bringBack } }));
  }

  function cancel(): boolean {
    const cancelled = recorder.cancel();
    if (cancelled && current) {
      memory.forget(current.id);
      current = null;
    }
    return cancelled;
  }

  function stopUnseen(): void {
    if (dictation.state.phase !== 'recording') return;
    const description = 'Запись остановлена. Сказанное появится в поле своего чата.';
    wordsPromised = toast({ title: TITLE, description });
    // The last words come a moment later.
    void finishFirst(recorder.stop());
  }

  function leave(): void {
    // Its field was only drawn anew.
    if (receive) return;
    // By then somebody else may have signed in.
    for (const offer of offers) offer.dismiss();
    offers = [];
    const staying = takeWords() !== null;
    const { phase } = dictation.state;
    if (phase === 'recording' && staying) {
      stopUnseen();
    } else if (phase === 'sending' && !staying) {
      tell('Расшифровка не вернулась в поле: чат закрылся, пока она шла.');
    } else if (cancel()) {
      tell('Запись прервалась, сказанное не отправлено.');
    }
  }

  return Object.assign(dictation, {
    start: recorder.start,
    stop: recorder.stop,
    level: recorder.level,
    elapsedMs: recorder.elapsedMs,
    cancel() {
      const recorded = current;
      const cancelled = cancel();
      if (cancelled && recorded && recorded.durationMs >= WORTH_RETURNING_MS) {
        offerBack('Запись отменена', { ...recorded, problem: 'Запись отменена.' });
      }
      return cancelled;
    },
    enter(taker: (words: string) => void) {
      receive = taker;
      return () => {
        receive = null;
        queueMicrotask(leave);
      };
    },
    stopUnseen,
    writeAgain(id: string) {
      const sound = dictation.state.unwritten.find((known) => known.id === id);
      if (!sound || recorder.phaseNow() !== 'idle') return;
      current = sound;
      keep({ ...sound, problem: null });
      void recorder.resend(sound.sound, sound.durationMs);
    },
    putOff: () => putOff(),
    drop(id: string) {
      const sound = dictation.state.unwritten.find((known) => known.id === id);
      if (!sound) return;
      forget(id);
      offerBack('Запись удалена', sound);
    },
    takeUp: keep,
    keepAnew() {
      for (const sound of dictation.state.unwritten) memory.keep(sound);
      if (current) memory.keep(current);
    },
  });
}

async function transcribe({ sound, durationMs }: SpokenRecording): Promise<Result<string>> {
  const bytes = new Uint8Array(await sound.arrayBuffer());
  const dataUrl = `data:${sound.type};base64,${bytesToBase64(bytes)}`;
  const answer = await bridge().chat.transcribe({ dataUrl, mime: sound.type, durationMs });
  if (!answer.ok) return answer;
  const { text } = answer.value;
  return text.trim() === '' ? refusal(rejectionMessage('empty')) : success(text);
}

const TITLE = 'Голосовой ввод';

function tell(description: string): void {
  toast({ variant: 'destructive', title: TITLE, description });
}
