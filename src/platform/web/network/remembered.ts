/** Asks seldom for what changes seldom: an old answer is still given while a newer one comes. Failures are kept as long. */
export function remembered<Answer>(ask: () => Promise<Answer>, renewAfterMs: number): () => Promise<Answer> {
  let answer: Promise<Answer> | undefined;
  let answered = false;
  let askedAt = 0;
  return () => {
    if (answer && Date.now() - askedAt < renewAfterMs) return answer;
    askedAt = Date.now();
    const next = ask();
    next.then(
      () => {
        answer = next;
        answered = true;
      },
      () => {
        answer = next;
        answered = false;
      },
    );
    if (!answered) answer = next;
    return answer ?? next;
  };
}
