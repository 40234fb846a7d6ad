const ENCODED = 'xn--';
/** Each label is in one alphabet, and the last one in Russian: "www.пример.рф". */
const RUSSIAN_NAME = /^(?:(?:[\p{Script=Cyrillic}\d-]+|[a-z\d-]+)\.)+\p{Script=Cyrillic}+$/u;

/**
 * A host, with its port, as people write it. One that mixes alphabets stays as the network writes it: its letters may be there
 * to look like others.
 */
export function shownHost(host: string): string {
  if (!host.includes(ENCODED)) return host;
  const [name = '', port] = host.split(':');
  const written = name.split('.').map(decodedLabel).join('.');
  // Only a name that leads back to the same host stands for it.
  const again = `http://${written}`;
  if (!RUSSIAN_NAME.test(written) || !URL.canParse(again) || new URL(again).hostname !== name) return host;
  return port === undefined ? written : `${written}:${port}`;
}

/** As RFC 3492 has it; nothing for what it doesn't know. */
function decodedLabel(label: string): string {
  if (!label.startsWith(ENCODED)) return label;
  const hyphen = label.lastIndexOf('-');
  const letters = [...label.slice(ENCODED.length, Math.max(hyphen, ENCODED.length))];
  const digits = [...label.slice(Math.max(hyphen + 1, ENCODED.length))].map((digit) => Number.parseInt(digit, 36));
  let [code, place, bias, used] = [128, 0, 72, 0];
  while (used < digits.length) {
    const before = place;
    for (let [weight, base] = [1, 36]; ; base += 36) {
      // Letters count from 0, digits after them.
      const digit = ((digits[used] ?? Number.NaN) + 26) % 36;
      used += 1;
      const threshold = Math.min(Math.max(base - bias, 1), 26);
      place += digit * weight;
      if (!(digit >= threshold)) break;
      weight *= 36 - threshold;
    }
    const length = letters.length + 1;
    let delta = Math.floor((place - before) / (before === 0 ? 700 : 2));
    delta += Math.floor(delta / length);
    for (bias = 0; delta > 455; bias += 36) delta = Math.floor(delta / 35);
    bias += Math.floor((36 * delta) / (delta + 38));
    code += Math.floor(place / length);
    place %= length;
    if (!(code <= 0x10_ff_ff)) return '';
    letters.splice(place, 0, String.fromCodePoint(code));
    place += 1;
  }
  return letters.join('');
}
