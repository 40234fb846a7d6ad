import { lookup } from 'node:dns/promises';
import { isIP } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';

/** Every address of a name; fails or is empty for one that nobody knows. */
export type LookUp = (name: string) => Promise<readonly string[]>;

const KNOWN_FOR_MS = 30_000;
const MAX_KNOWN = 1_000;
/** Each takes one of the program's threads, which its own look-ups need, too, for as long as the name servers are silent. */
const MOST_AT_ONCE = 8;

export const lookUpBySystem: LookUp = async (name) =>
  (await lookup(name, { all: true, verbatim: true })).map(({ address }) => address);

export interface Names {
  /** Empty when nobody knows the host, or hasn't said so in time. Never fails. */
  addressesOf(host: string, patienceMs: number): Promise<readonly string[]>;
  /** What was known of it has turned out to be of no use. */
  forget(host: string): void;
}

interface Question {
  readonly host: string;
  readonly addresses: Promise<readonly string[]>;
  readonly answer: (addresses: readonly string[]) => void;
  /** Null until its turn comes. */
  begunAt: number | null;
  waiting: number;
}

/**
 * Remembers names for a moment, since each page asks for the same ones many times. A page may ask for thousands that no
 * name server ever answers: the newest question comes first, and one for which nobody waits any more is never asked.
 */
export function createNames({ lookUp }: { readonly lookUp: LookUp }): Names {
  const known = new Map<string, Question>();
  const questions: Question[] = [];
  let running = 0;

  const ask = (host: string) => {
    let answer: Question['answer'] = () => {};
    const addresses = new Promise<readonly string[]>((resolve) => {
      answer = resolve;
    });
    const question: Question = { host, addresses, answer, begunAt: null, waiting: 0 };
    if (known.size >= MAX_KNOWN) known.clear();
    known.set(host, question);
    return question;
  };
  const goOn = () => {
    while (running < MOST_AT_ONCE) {
      const question = questions.pop();
      if (!question) return;
      if (question.begunAt !== null || question.waiting === 0) continue;
      question.begunAt = Date.now();
      running += 1;
      void lookUp(question.host)
        .catch(() => [])
        .then((addresses) => {
          running -= 1;
          question.answer(addresses);
          goOn();
        });
    }
  };
  const isOld = ({ begunAt }: Question) => begunAt !== null && Date.now() - begunAt >= KNOWN_FOR_MS;

  return {
    async addressesOf(host, patienceMs) {
      if (isIP(host)) return [host];
      // Some name servers know nothing of these, and a proxy on this machine would.
      if (/(^|\.)localhost\.?$/i.test(host)) return ['127.0.0.1'];
      const before = known.get(host);
      const question = before && !isOld(before) ? before : ask(host);
      question.waiting += 1;
      if (question.begunAt === null) {
        questions.push(question);
        goOn();
      }
      const patience = new AbortController();
      const since = question.begunAt ?? Date.now();
      const tooLate = pause(Math.max(since + patienceMs - Date.now(), 0), [], { signal: patience.signal, ref: false });
      try {
        return await Promise.race([question.addresses, tooLate]);
      } finally {
        tooLate.catch(() => {});
        patience.abort();
        question.waiting -= 1;
        // It isn't unknown for all that.
        if (question.begunAt === null && question.waiting === 0 && known.get(host) === question) known.delete(host);
      }
    },
    forget: (host) => void known.delete(host),
  };
}
