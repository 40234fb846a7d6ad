/*
 * Paints bars into a buffer of palette indexes and wraps it as a PNG by hand, chunk by chunk. The
 * drawing must be finished before the buffer is deflated, and one helper gives every chunk its
 * length and checksum.
 */
import { crc32, deflateSync } from 'node:zlib';

const WIDTH = 960;
const HEIGHT = 480;
const BACKGROUND = 0;
/** Indexed below: the paper, the line under the bars, the bars, the last of them. */
const PALETTE = ['fffdfa', '8f8578', 'd9cdbc', 'cd3817'].join('');
const MARGIN = 60;
const BASE = HEIGHT - MARGIN;

/** A bar chart as a PNG, in a data URL. */
export function drawChart(values: readonly number[]): string {
  const pixels = Buffer.alloc(HEIGHT * (1 + WIDTH), BACKGROUND);
  const fill = (left: number, top: number, width: number, height: number, colour: number) => {
    for (let row = top; row < top + height; row += 1) {
      // Each row begins with the number of its filter.
      const start = row * (1 + WIDTH) + 1 + left;
      pixels.fill(colour, start, start + width);
    }
  };
  const step = (WIDTH - 2 * MARGIN) / values.length;
  // The tallest bar reaches the upper margin: with 55 as the largest value the scale is 360 / 55,
  // and that bar is 360 high.
  const scale = (BASE - MARGIN) / Math.max(...values);
  for (const [index, value] of values.entries()) {
    const height = Math.round(value * scale);
    // A bar takes 0.6 of its step. Eight values give steps of 105, so the first bar starts at 81
    // and is 63 wide.
    const left = Math.round(MARGIN + (index + 0.2) * step);
    fill(left, BASE - height, Math.round(step * 0.6), height, index === values.length - 1 ? 3 : 2);
  }
  fill(MARGIN, BASE, WIDTH - 2 * MARGIN, 2, 1);

  const header = Buffer.alloc(13);
  header.writeUInt32BE(WIDTH, 0);
  header.writeUInt32BE(HEIGHT, 4);
  // Bit depth 8 and colour type 3, an indexed palette, so PLTE has to stand before IDAT. The last
  // three bytes stay zero.
  header.set([8, 3], 8);
  const png = Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk('PLTE', Buffer.from(PALETTE, 'hex')),
    chunk('IDAT', deflateSync(pixels)),
    chunk('IEND', Buffer.alloc(0)),
  ]);
  return `data:image/png;base64,${png.toString('base64')}`;
}

function chunk(type: string, data: Buffer): Buffer {
  // The checksum covers the type and the data but not the length.
  const named = Buffer.concat([Buffer.from(type, 'latin1'), data]);
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(data.length);
  sum.writeUInt32BE(crc32(named));
  return Buffer.concat([length, named, sum]);
}
