import { type MessageRecord, type ThreadMessage, userText } from '../../thread-runtime/thread-message.ts';

/** A message as far as it is needed to know it again. */
export type KnownMessage = Pick<ThreadMessage, 'id' | 'engineId' | 'role' | 'undelivered'>;

interface Recognised {
  readonly message: MessageRecord;
  /** Null for one that wasn't known. */
  readonly known: KnownMessage | null;
}

/**
 * Tells which of the known messages each question and note of a history is. Their ids say it, but for questions that the
 * engine alone has named: those of files without a word, and all of an engine that loses our marks. These are known by their
 * order, from the end where the history lacks its beginning.
 */
export function recognise(
  history: readonly MessageRecord[],
  shown: readonly KnownMessage[],
  isEnd = false,
): readonly Recognised[] {
  const questions = history.filter(isByPerson);
  const known = shown.filter(isByPerson);
  return isEnd ? inOrder(questions.toReversed(), known.toReversed()).toReversed() : inOrder(questions, known);
}

const isByPerson = ({ role }: Pick<MessageRecord, 'role'>) => role === 'user';

function inOrder(questions: readonly MessageRecord[], known: readonly KnownMessage[]): readonly Recognised[] {
  const places = new Map(
    known.flatMap(({ id, engineId = id }, place) => [
      [engineId, place],
      [id, place],
    ]),
  );
  const namedPlaceOf = ({ id = '', engineId = '' }: MessageRecord) => places.get(id) ?? places.get(engineId) ?? -1;
  const named = new Set(questions.map(namedPlaceOf));
  let next = 0;
  /** The next one that was written here and got there, unless one that is known by name comes first. */
  const unnamedPlace = () => {
    for (let place = next; place < known.length && !named.has(place); place += 1) {
      const { engineId, undelivered } = known[place]!;
      if (engineId === undefined && !undelivered) return place;
    }
    return -1;
  };
  return questions.map((message) => {
    const namedPlace = namedPlaceOf(message);
    const place = namedPlace === -1 && isNamedByEngine(message) ? unnamedPlace() : namedPlace;
    if (place < next) return { message, known: null };
    next = place + 1;
    return { message, known: known[place]! };
  });
}

/** Whether a question is asked once more. An engine that loses our marks gives it another name; an edit has other words. */
export function isSameQuestion(asked: MessageRecord, known: MessageRecord): boolean {
  if (asked.id === known.id || (asked.engineId ?? '') === known.engineId) return true;
  return isNamedByEngine(known) && userText(asked.content) === userText(known.content);
}

/** Notes were never written here. */
export function isNamedByEngine({ typedId, metadata }: MessageRecord): boolean {
  return typedId === undefined && metadata?.custom.note === undefined;
}

/**
 * Messages read anew go on in the place of those that are shown, with what the person has opened there. An answer is known
 * by the question before it.
 */
export function withKnownIds(
  fresh: readonly MessageRecord[],
  shown: readonly KnownMessage[],
  isEnd = false,
): readonly MessageRecord[] {
  const questions = new Map(recognise(fresh, shown, isEnd).map(({ message, known }) => [message, known]));
  const answers = new Map(
    shown.flatMap(({ id, role }, place) => (role === 'assistant' ? [[shown[place - 1]?.id, id]] : [])),
  );
  const taken = new Set<string>();
  let question: string | undefined;
  return fresh.map((message) => {
    const { id: ownId, ...unnamed } = message;
    const id = (isByPerson(message) ? questions.get(message)?.id : answers.get(question)) ?? ownId;
    if (isByPerson(message)) question = id;
    if (id === undefined || taken.has(id)) return unnamed;
    taken.add(id);
    return { ...unnamed, id };
  });
}

/**
 * What the engine has in the place of the last of these messages: that message itself, or the first question behind the last
 * one before it that got there. Null when nothing stands there.
 */
export function questionInPlace(
  history: readonly MessageRecord[],
  messages: readonly KnownMessage[],
): MessageRecord | null {
  const asked = messages.at(-1);
  const itself = history.find(({ id, engineId }) => id === asked?.id || (engineId ?? '') === asked?.engineId);
  if (itself) return itself;
  const questions = recognise(history, messages.slice(0, -1));
  const before = questions.findLastIndex(({ known }) => known !== null);
  return (
    questions.slice(before + 1).find(({ message }) => message.metadata?.custom.note === undefined)?.message ?? null
  );
}
