/*
 * Answers a request to read the page with its title, a table of contents and a part of its text.
 * `readPage` takes the sections and blocks from `readModel`, then lets `continueFrom` tell them in
 * order or `answerGoal` pick what fits a question. No position is remembered here: an answer that
 * stops early ends with the call that goes on, where `from` is the place of a block in its
 * section. Sizes count one character more per block, for the line break.
 */
import { cutText } from '../../shared/cut-text.ts';
import type { ArgumentsOf } from '../commands/page-commands.ts';
import { normalText, shortText } from '../seeing/clean-text.ts';
import { stemsOf, wordScore } from './goal-words.ts';
import { type ReadingBlock, type ReadingSection, readModel, sizeOf, withoutRests } from './reading-model.ts';

/**
 * Used when no positive limit is asked for. It holds for the text only; title and contents come on
 * top.
 */
const MAX_CHARS = 3000;
const MATCHING_ITEMS = 5;
const CONTENTS_CHARS = 2000;

/** The text of the page with its table of contents: from its beginning, of one section, or what has a question's words. */
export function readPage({ max: asked = 0, goal, section: wanted, from = 0 }: ArgumentsOf<'read'>): string {
  const { title, sections, isDialog } = readModel();
  const max = asked > 0 ? asked : MAX_CHARS;
  const total = sections.reduce((sum, { size }) => sum + size, 0);
  // An unknown name gives −1, which is answered below; the contents are then shown from the first
  // section.
  const index = wanted ? findSection(sections, wanted) : 0;
  const head = [
    `read «${shortText(title, 80)}»${isDialog ? ' (окно поверх страницы)' : ''} · ${total} симв. · разделов ${sections.length}`,
    `оглавление: ${contentsAround(sections, Math.max(0, index))}`,
  ];
  const answer = (lines: readonly string[]) => [...head, ...lines].join('\n');
  // Has to come before the rest, since `continueFrom` relies on the section at its index being
  // there.
  if (sections.length === 0) return answer(['∅ основного текста на странице нет: он скрыт или ещё грузится — look']);
  // A question goes before a section: all sections are searched, even if the section asked for
  // doesn't exist.
  if (goal) return answer(answerGoal(sections, goal, max));
  if (index < 0) return answer([`раздела «${wanted}» нет`]);
  return answer(continueFrom(sections, index, Math.max(0, Math.floor(from)), max, !wanted));
}

/**
 * An exact name wins over one that begins with the words, and that over one that merely contains
 * them; within each step the first on the page is taken. Gives −1 if none fits.
 */
function findSection(sections: readonly ReadingSection[], wanted: string): number {
  // Answers write names as "§ name", so a name copied from there has to be found as well.
  const name = normalText(wanted).replace(/^§ ?/, '');
  const names = sections.map((section) => normalText(section.name));
  const fits = [(each: string) => each === name, (each: string) => each.startsWith(name)];
  const index = fits.map((isIt) => names.findIndex(isIt)).find((found) => found >= 0);
  return index ?? names.findIndex((each) => each.includes(name));
}

/** The names of the sections, as many as have room on both sides of one. */
function contentsAround(sections: readonly ReadingSection[], index: number): string {
  const lines = sections.map(({ name, size }) => `${name} ${size}`);
  let start = index;
  let end = index;
  let room = CONTENTS_CHARS;
  // Grows by turns to the end and to the start, beginning with the section at `index` itself. It
  // stops when neither side has a name that fits; the 3 is the length of the separator.
  for (let isFull = false; !isFull; ) {
    isFull = true;
    for (const next of [end, start - 1]) {
      const line = lines[next];
      if (line === undefined || line.length + 3 > room) continue;
      room -= line.length + 3;
      if (next === end) end += 1;
      else start -= 1;
      isFull = false;
    }
  }
  const before = start > 0 ? [`… ещё ${start}`] : [];
  const after = end < lines.length ? [`… ещё ${lines.length - end}`] : [];
  return [...before, ...lines.slice(start, end), ...after].join(' · ');
}

function continueFrom(
  sections: readonly ReadingSection[],
  index: number,
  from: number,
  max: number,
  goesOn: boolean,
): string[] {
  const { name, blocks } = sections[index]!;
  const lines = [`— § ${name}${from > 0 ? ` (с блока ${from})` : ''} —`];
  const asked = blocks.slice(from);
  // Whoever begins within a list wants the rest of it.
  const behindList = asked.findIndex(({ isRest }) => !isRest);
  // A `from` that points into the rest of a list tells that rest up to the first other block; the
  // rests of later lists stay out. With two rest blocks at 2 and 3 and a paragraph at 4, `from` 2
  // tells all three. If only rests remain, all are told.
  const told = asked.filter(({ isRest }, place) => !isRest || behindList < 0 || place < behindList);
  let used = 0;
  let stop = 0;
  for (const { text } of told) {
    // The first block is told whatever its length, cut if need be. Otherwise a block above the
    // limit would be answered with a call for that same block, without end.
    if (used > 0 && used + text.length > max) break;
    lines.push(text.length > max ? `${cutText(text, max)}…` : text);
    used += Math.min(text.length, max) + 1;
    stop += 1;
  }
  const [next] = told.slice(stop);
  if (next) {
    // Counted among all blocks, rests included, because `from` slices that same list in the next
    // call.
    const call = `read_text{section:"${name}", from:${blocks.indexOf(next)}}`;
    return [...lines, `… ещё ${sizeOf(told.slice(stop))} симв. в разделе → ${call}`];
  }
  let end = index + 1;
  // Only when no section was named does the text run on into the next ones, and then by whole
  // sections: one that doesn't fit is named in the last line, not begun.
  for (; goesOn && end < sections.length; end += 1) {
    const section = sections[end]!;
    if (used + section.size > max) break;
    lines.push(...withoutRests(section.blocks).map(({ text }) => text));
    used += section.size;
  }
  const [following] = sections.slice(end);
  if (!following) return lines;
  const left = sections.slice(end).reduce((sum, { size }) => sum + size, 0);
  return [...lines, `… дальше: «${following.name}» → read_text{section:"${following.name}"} · ещё ${left} симв.`];
}

/**
 * `text` is what will be told, which for lists and tables is just the part that fits the question.
 */
interface Match {
  readonly section: ReadingSection;
  readonly text: string;
  readonly score: number;
}

function answerGoal(sections: readonly ReadingSection[], goal: string, max: number): string[] {
  const stems = stemsOf(goal);
  const matches = sections.flatMap((section) => {
    // A section whose name fits lifts its blocks by 1, so even those without a matching word pass
    // the filter.
    const bonus = wordScore(section.name, stems) > 0 ? 1 : 0;
    return withoutRests(section.blocks)
      .filter(({ kind }) => kind !== 'heading')
      .map((block): Match => {
        const { text, score } = matchBlock(block, stems);
        return { section, text, score: score + bonus };
      })
      .filter(({ score }) => score > 0);
  });
  if (matches.length === 0)
    return [`цель «${goal}»: в тексте нет совпадений по словам; выбери раздел из оглавления → read_text{section}`];

  const taken = new Set<Match>();
  let used = 0;
  // The best matches take the room first, and equal ones keep the order of the page. One that
  // doesn't fit is passed over, as a shorter one behind it still may; the first is taken at any
  // length.
  for (const match of matches.toSorted((one, other) => other.score - one.score)) {
    if (used > 0 && used + match.text.length > max) continue;
    taken.add(match);
    used += match.text.length + 1;
  }
  const lines = [
    `цель «${goal}»: совпало фрагментов ${matches.length}${taken.size < matches.length ? `, показано ${taken.size}` : ''}`,
  ];
  let current: ReadingSection | null = null;
  // Goes through the matches in page order again, not by score, so that each section's name stands
  // once above its parts.
  for (const match of matches) {
    if (!taken.has(match)) continue;
    if (match.section !== current) lines.push(`— § ${match.section.name} —`);
    current = match.section;
    lines.push(shortText(match.text, max));
  }
  return lines;
}

function matchBlock({ kind, text, items }: ReadingBlock, stems: readonly string[]): { text: string; score: number } {
  if (kind !== 'list' && kind !== 'table') return { text, score: wordScore(text, stems) };
  const matching = items().filter((item) => wordScore(item.text, stems) > 0);
  const lines = matching.slice(0, MATCHING_ITEMS).map(({ line }) => line);
  const [head = ''] = text.split('\n', 1);
  // When only the head of a table fits, the head alone is told, with the lower score of 1. With
  // score 0 the whole text is kept, for the case that the section's name lifts it.
  if (matching.length === 0)
    return kind === 'table' && wordScore(head, stems) > 0 ? { text: head, score: 1 } : { text, score: 0 };
  if (kind === 'list') return { text: lines.join('\n'), score: 2 };
  const rest = matching.length - lines.length;
  // Of eight matching rows, five are told under the head, followed by a note on the other three.
  return { text: [head, ...lines, ...(rest > 0 ? [`ещё совпавших строк ${rest}`] : [])].join('\n'), score: 2 };
}
