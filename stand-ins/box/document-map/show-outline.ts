/*
 * Lists the sections of a document, or of one branch, as an indented outline within a budget of
 * tokens. First it chooses how many levels to show, then it lists sections of those levels from
 * the point after `after` until the budget is used up. The closing line tells how to go on and
 * which branch can be opened further. An unknown address is handed back as a BadAddress.
 */
import { countTokens } from '../language-model/count-tokens.ts';
import { BadAddress, findSection } from './addresses.ts';
import { type DocumentMap, type Section, titleOf, tokensBetween } from './document-map.ts';

interface OutlineQuestion {
  readonly under?: string | undefined;
  readonly after?: string | undefined;
  readonly budget: number;
}

/** The sections, as deep as all of them fit: a long document is told whole before its details. */
export function showOutline(map: DocumentMap, { under, after, budget }: OutlineQuestion): string | BadAddress {
  const branch = under === undefined ? null : findSection(map, under);
  const last = after === undefined ? null : findSection(map, after);
  if (branch instanceof BadAddress) return branch;
  if (last instanceof BadAddress) return last;

  const sections = branch ? map.sections.filter((section) => isWithin(section, branch)) : map.sections;
  // Measured over the whole branch, not over what is left after `after`, so every page with the
  // same budget shows the same levels.
  const depth = depthThatFits(map, sections, budget);
  const listed = sections.filter((section) => section.depth <= depth && section.from > (last?.from ?? -1));
  if (listed.length === 0)
    return `[No section comes after ${last?.address}${under === undefined ? '' : ` in ${under}`}.]`;
  const lines: string[] = [];
  for (let tokens = 0; lines.length < listed.length; ) {
    const line = lineOf(map, listed[lines.length]!);
    tokens += countTokens(line);
    // One line is shown whatever its size, so that `after` moves on with each answer.
    if (lines.length > 0 && tokens > budget) break;
    lines.push(line);
  }

  const lastShown = listed[lines.length - 1];
  // A section at the deepest level shown that has more below it serves as the example for opening
  // a branch.
  const closed = listed.slice(0, lines.length).find((section) => section.depth === depth && section.subsections > 0);
  const isCut = lines.length < listed.length;
  const share = `Shown: ${lines.length} of ${sections.length} sections.`;
  const goOn = `Go on with ${under === undefined ? '' : `under "${under}" and `}after "${lastShown?.address}".`;
  const open = `Open one branch with under, such as under "${closed?.address}".`;
  const tables = map.places.filter(({ block }) => block.kind === 'table').length;
  return [
    `The document: about ${map.tokens} tokens, sections: ${map.sections.length}, tables: ${tables}.`,
    lines.join('\n'),
    `[${[share, isCut && goOn, closed && open].filter(Boolean).join(' ')}]`,
  ].join('\n\n');
}

/**
 * The branch itself counts as within it; the section that starts at its end doesn't.
 */
const isWithin = (section: Section, branch: Section) => section.from >= branch.from && section.from < branch.to;

/** At least one floor below the first section, or the first floor of all. */
export function depthThatFits(map: DocumentMap, sections: readonly Section[], budget: number): number {
  const sizes: number[] = [];
  for (const section of sections) {
    sizes[section.depth] = (sizes[section.depth] ?? 0) + countTokens(lineOf(map, section));
  }
  const top = sections[0]?.depth ?? 1;
  // A single section on top, such as a title or the branch asked for, says too little, so the next
  // level is shown with it, even beyond the budget.
  let depth = sections.filter((section) => section.depth === top).length > 1 ? top : top + 1;
  let tokens = sizes.slice(0, depth + 1).reduce((sum, size = 0) => sum + size, 0);
  // Levels are added whole or not at all: with 100 tokens so far, a next level of 900 stays closed
  // under a budget of 800.
  while (depth + 1 < sizes.length && tokens + sizes[depth + 1]! <= budget) tokens += sizes[++depth]!;
  return depth;
}

function lineOf(map: DocumentMap, section: Section): string {
  const size = `${tokensBetween(map, section.from, section.to)} tokens`;
  const inside = section.subsections > 0 ? `, subsections: ${section.subsections}` : '';
  return `${'  '.repeat(section.depth - 1)}${section.address} ${titleOf(map, section)} (${size}${inside})`;
}
