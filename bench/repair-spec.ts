import { readSpecInput } from '../src/dashboard-spec/read-spec-input.ts';
import { type Figure, medianAndSpread } from './figure.ts';

const ROUNDS = 15;
const MIB = 1024 * 1024;

/** Repairing a damaged dashboard of 2 MiB, the most that a call may bring, as a ratio to one of 1 MiB. */
export function benchSpecRepair(): Figure[] {
  const [large, small] = [damagedSpec(2 * MIB), damagedSpec(MIB)];
  const ratios: number[] = [];
  // The first rounds only warm the code up.
  for (let round = -3; round < ROUNDS; round += 1) {
    const ratio = time(large) / time(small);
    if (round >= 0) ratios.push(ratio);
  }
  return [{ name: 'repairing a spec, 2 MiB / 1 MiB', ...medianAndSpread(ratios) }];
}

/** Blocks with raw line breaks, trailing commas and a bracket too many each; the last one breaks off. */
function damagedSpec(length: number): string {
  const block = '{"id": "b", "kind": "note", "text": "Продажи\nвыросли", "rows": [[1, 2.5, null], [3, 4, true,]}]},\n';
  return `{"version": 2, "blocks": [${block.repeat(length / block.length)}`.slice(0, length);
}

function time(text: string): number {
  const started = performance.now();
  const read = readSpecInput(text);
  if (!read.ok) throw new Error(read.reason);
  return performance.now() - started;
}
