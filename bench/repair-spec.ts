import { readSpecInput } from '../src/dashboard-spec/input/read-spec-input.ts';
import { type Figure, ratioOfTimes } from './figure.ts';

const MIB = 1024 * 1024;

/** Repairing a damaged dashboard of 2 MiB, the most that a call may bring, as a ratio to one of 1 MiB. */
export function benchSpecRepair(): Figure[] {
  const [large, small] = [reading(damagedSpec(2 * MIB)), reading(damagedSpec(MIB))];
  return [{ name: 'repairing a spec, 2 MiB / 1 MiB', ...ratioOfTimes(large, small) }];
}

/** Blocks with raw line breaks, trailing commas and a bracket too many each; the last one breaks off. */
function damagedSpec(length: number): string {
  const block = '{"id": "b", "kind": "note", "text": "Продажи\nвыросли", "rows": [[1, 2.5, null], [3, 4, true,]}]},\n';
  return `{"version": 2, "blocks": [${block.repeat(length / block.length)}`.slice(0, length);
}

const reading = (text: string) => () => {
  const read = readSpecInput(text);
  if (!read.ok) throw new Error(read.reason);
};
