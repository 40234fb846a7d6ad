/** No card begins as register numbers and years do. */
const CARD_DIGITS = /^(?!20)[2-9]\d{12,18}$/;
/** Only a card's last group may be shorter: of digits alone, sums in thousands would pass for one. */
const SHORTEST_GROUP = 4;

const isCard = (digits: string) => CARD_DIGITS.test(digits) && hasCheckDigit(digits);

/** As Luhn's sum: every second digit from the right counts double. */
function hasCheckDigit(digits: string): boolean {
  let sum = 0;
  for (let index = 0; index < digits.length; index++) {
    const digit = Number(digits[digits.length - 1 - index]);
    const counted = index % 2 ? digit * 2 : digit;
    sum += counted > 9 ? counted - 9 : counted;
  }
  return sum % 10 === 0;
}

/** Whether a text is a card's number and nothing else. */
export function looksLikeCard(text: string): boolean {
  return isCard(text.replace(/[\s-]+/g, ''));
}

/** Puts `mark` in place of every card number, also where its date or code follows after a blank. */
export function scrubCards(text: string, mark: string): string {
  return text.replace(/\d+(?:[\s-]\d+)*/g, (run) => (run.length < 13 ? run : scrubRun(run, mark)));
}

function scrubRun(run: string, mark: string): string {
  // Digits stand at even places, what separates them at odd ones.
  const pieces = run.split(/([\s-])/);
  let scrubbed = '';
  let start = 0;
  while (start < pieces.length) {
    const end = cardEnd(pieces, start);
    scrubbed += (end > start ? mark : (pieces[start] ?? '')) + (pieces[Math.max(end, start + 1)] ?? '');
    start = Math.max(end, start + 1) + 1;
  }
  return scrubbed;
}

/** Behind the longest card number that begins at a piece, or 0. */
function cardEnd(pieces: readonly string[], start: number): number {
  let digits = '';
  let end = 0;
  for (let index = start; index < pieces.length && digits.length < 19; index += 2) {
    const group = pieces[index] ?? '';
    digits += group;
    if (isCard(digits)) end = index + 1;
    if (group.length < SHORTEST_GROUP) break;
  }
  return end;
}
