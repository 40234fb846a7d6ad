/** As long as a frame has room for. */
const TURN_MS = 10;

const waiting = new Set<() => void>();
let isTaken = false;

/** Draws when it is this one's turn: a dashboard of thirty charts must not hold the page up. Answers how to leave. */
export function whenItsTurn(draw: () => void): () => void {
  waiting.add(draw);
  if (!isTaken) setTimeout(takeTurns);
  isTaken = true;
  return () => void waiting.delete(draw);
}

function takeTurns(): void {
  const end = performance.now() + TURN_MS;
  for (const draw of waiting) {
    waiting.delete(draw);
    draw();
    if (performance.now() > end) break;
  }
  isTaken = waiting.size > 0;
  if (isTaken) setTimeout(takeTurns);
}
