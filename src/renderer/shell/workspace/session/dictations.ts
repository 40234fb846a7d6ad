import { base64ByteLength, base64ToBytes, bytesToBase64 } from '../../../../contract/base64-text.ts';
import { createDictation, type Dictation, type SpokenRecording } from '../../../composer/voice/dictation.ts';
import { toast } from '../../../kit/toast-store.ts';
import { bridge } from '../../../page-bridge.ts';
import { createObservable, type Observable } from '../../../state/observable.ts';
import { type ActiveChat, draftSession } from '../active-chat.ts';
import { chatAt, keptPlaceOf, placeOf, type UnsentTexts } from './unsent-texts.ts';

/** What people say in their chats. It is written down also after the chat was left. */
export interface Dictations extends Observable<{ readonly canTranscribe: boolean }> {
  /** That of a chat's view, which goes on in the chat's next one. */
  of(chat: () => ActiveChat): Dictation;
  /** A chat is gone. What was said there is written down in a new one, also what is being said. */
  moveToNewChat(chat: ActiveChat): void;
  /** Something was said there that isn't written down. */
  holdsWork(chat: ActiveChat): boolean;
  /** Learns whether somebody writes down what is said. */
  refresh(): Promise<void>;
  /** Takes up what earlier pages have left, once. */
  load(): Promise<void>;
}

interface ChatDictation {
  chat: () => ActiveChat;
  readonly dictation: Dictation;
}

const LEFT = 'Ещё не расшифрована.';
/** Nothing else tells in which chat it waits. */
const REMINDER_MS = 60_000;

interface DictationsDeps extends Pick<UnsentTexts, 'bringBack'> {
  /** Opens the chat of a place. */
  goTo(place: string): Promise<void>;
}

export function createDictations({ bringBack, goTo }: DictationsDeps): Dictations {
  const dictations = createObservable({ canTranscribe: false });
  const notes = createRecordingNotes();
  let known: readonly ChatDictation[] = [];
  let isLoaded = false;

  const findAt = (place: string) => known.find(({ chat }) => placeOf(chat()) === place);

  function add(chat: () => ActiveChat): ChatDictation {
    const added: ChatDictation = {
      chat,
      dictation: createDictation({
        takeWords() {
          const current = added.chat();
          return current.temporary ? null : (text) => bringBack(current, { text });
        },
        memory: {
          keep: (recording) => notes.keep(recording, () => keptPlaceOf(added.chat())),
          forget: notes.forget,
        },
      }),
    };
    known = [...known, added];
    return added;
  }

  return Object.assign(dictations, {
    of(chat: () => ActiveChat) {
      const found = findAt(placeOf(chat()));
      known = known.filter((one) => one === found || isInUse(one.dictation));
      if (!found) return add(chat).dictation;
      found.chat = chat;
      return found.dictation;
    },
    holdsWork(chat: ActiveChat) {
      const found = findAt(placeOf(chat));
      return found !== undefined && isInUse(found.dictation);
    },
    moveToNewChat(chat: ActiveChat) {
      const moved = findAt(placeOf(chat));
      if (!moved) return;
      const next = draftSession();
      const there = findAt(placeOf(next));
      const others = known.filter((one) => one !== moved);
      // A field shows one of them.
      if (there && !isAtWork(there.dictation)) {
        for (const sound of there.dictation.state.unwritten) moved.dictation.takeUp(sound);
        others.splice(others.indexOf(there), 1);
      }
      moved.chat = () => next;
      known = [moved, ...others];
    },
    async refresh() {
      const answer = await bridge().chat.canTranscribe();
      if (answer.ok) dictations.set({ canTranscribe: answer.value });
    },
    async load() {
      if (isLoaded) return;
      const left = await bridge().chat.keptRecordings();
      // Another one may have been faster.
      if (isLoaded || !left.ok) return;
      isLoaded = true;
      const unknown = left.value.filter(({ id }) => !notes.has(id));
      for (const { id, place, mime, durationMs, sound } of unknown) {
        notes.takeUp(id, place, base64ByteLength(sound));
        const { dictation } = findAt(place) ?? add(() => chatAt(place));
        dictation.takeUp({ id, sound: new Blob([base64ToBytes(sound)], { type: mime }), durationMs, problem: LEFT });
      }
      const longest = unknown.toSorted((one, other) => other.durationMs - one.durationMs)[0];
      if (longest)
        toast({
          title: 'Осталась нерасшифрованная запись',
          description: 'Она ждёт в своём чате.',
          duration: REMINDER_MS,
          action: { label: 'Открыть', onClick: () => void goTo(longest.place) },
        });
    },
  });
}

const isAtWork = ({ state }: Dictation) => state.phase !== 'idle';
const isInUse = (dictation: Dictation) => isAtWork(dictation) || dictation.state.unwritten.length > 0;

/** Has the main process keep recordings, which outlive the page there. */
function createRecordingNotes() {
  /** How many bytes of each it has, and for which chat: what it keeps goes with that. */
  const told = new Map<string, { readonly bytes: number; readonly place: string | null }>();
  let last = Promise.resolve();
  const inTurn = (task: () => Promise<void>) => {
    // What fails is told with the next piece.
    last = last.then(task).catch(() => {});
  };
  const forget = async (id: string) => {
    const isKept = (told.get(id)?.bytes ?? 0) > 0;
    told.delete(id);
    if (isKept) await bridge().chat.forgetRecording(id);
  };
  return {
    has: (id: string) => told.has(id),
    takeUp: (id: string, place: string, bytes: number) => void told.set(id, { bytes, place }),
    keep({ id, sound, durationMs }: SpokenRecording, placeNow: () => string | null) {
      if (sound.size === 0) return;
      if (!told.has(id)) told.set(id, { bytes: 0, place: null });
      inTurn(async () => {
        const place = placeNow();
        const before = told.get(id);
        const start = before?.place === place ? before.bytes : 0;
        if (place === null) return forget(id);
        const piece = bytesToBase64(new Uint8Array(await sound.slice(start).arrayBuffer()));
        const isKept = await bridge().chat.keepRecording({
          id,
          place,
          mime: sound.type,
          durationMs,
          start,
          sound: piece,
        });
        if (isKept) told.set(id, { bytes: sound.size, place });
      });
    },
    forget: (id: string) => inTurn(() => forget(id)),
  };
}
