/*
 * Turns the text of a dashboard into React nodes. RichText cuts it by lines into paragraphs and
 * lists, and each piece goes to InlineText, which takes marks off in a fixed order: bold, then
 * references, then italics. All three steps share drawMarked, whose split on a one-group pattern
 * makes outside and inside runs take turns. References end as LiveNumber.
 */
import { Fragment, type ReactNode } from 'react';
import type { ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import { LiveNumber } from './live-number.tsx';

interface TextProps {
  readonly spec: ShownSpec;
  readonly text: string;
}

/**
 * The lookahead ends a run at the nearest pair of stars, so "**a** b **c**" gives two bold runs,
 * while a single star may stand inside one.
 */
const BOLD = /\*\*((?:(?!\*\*).)+)\*\*/s;
const REFERENCE = /\{\{([^{}]*)\}\}/;
/** Stars with blanks inside multiply. */
const ITALIC = /\*((?!\s)[^*]+(?<!\s))\*/;
const UNREADABLE_NUMBER = '—';

/** One line of a dashboard's text. */
export const InlineText = ({ spec, text }: TextProps) =>
  drawMarked(text, BOLD, {
    // A bold run is read again for references and italics, so a figure inside it stays live.
    inside: (run) => <strong>{liveRun(spec, run)}</strong>,
    outside: (run) => liveRun(spec, run),
  });

const liveRun = (spec: ShownSpec, text: string) =>
  drawMarked(text, REFERENCE, {
    inside(reference) {
      const id = reference.trim();
      // An id that is empty or has a blank within can't be looked up and gives a dash; a
      // well-formed but unknown one is left to LiveNumber.
      return /^\S+$/.test(id) ? <LiveNumber spec={spec} id={id} /> : UNREADABLE_NUMBER;
    },
    // Italics come after references, so stars in an id aren't read as marks. It also means that
    // stars around a reference don't pair: each ends up alone in its own run and stays as text.
    outside: (run) => drawMarked(run, ITALIC, { inside: (words) => <em>{words}</em>, outside: (words) => words }),
  });

interface Drawing {
  readonly inside: (run: string) => ReactNode;
  readonly outside: (run: string) => ReactNode;
}

/** The mark has one group: what it encloses. */
const drawMarked = (text: string, mark: RegExp, { inside, outside }: Drawing) =>
  text
    .split(mark)
    // biome-ignore lint/suspicious/noArrayIndexKey: a run is its place
    .map((run, place) => <Fragment key={place}>{place % 2 === 0 ? outside(run) : inside(run)}</Fragment>);

/** Paragraphs and lists. */
export const RichText = ({ spec, text }: TextProps) =>
  paragraphs(text).map((part, place) => {
    // biome-ignore lint/suspicious/noArrayIndexKey: a part is its place
    return <TextPart key={place} spec={spec} part={part} />;
  });

interface TextPartProps {
  readonly spec: ShownSpec;
  readonly part: Part;
}

function TextPart({ spec, part }: TextPartProps) {
  if (part.kind === 'p') {
    return (
      <p>
        <InlineText spec={spec} text={part.text} />
      </p>
    );
  }
  const items = part.items.map((item, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: an item is its place
    <li key={place}>
      <InlineText spec={spec} text={item} />
    </li>
  ));
  return part.kind === 'ul' ? <ul>{items}</ul> : <ol start={part.start}>{items}</ol>;
}

type Part =
  | { readonly kind: 'p'; readonly text: string }
  | { readonly kind: 'ul'; readonly items: string[] }
  /** One that goes on after a paragraph keeps its numbers. */
  | { readonly kind: 'ol'; readonly items: string[]; readonly start: number };

/**
 * A blank must follow the mark, so "-5" and "1.5" stay paragraphs. "2) два" gives the number "2"
 * and the item "два"; a bullet leaves the number undefined.
 */
const ITEM = /^\s*(?:[-•]|(\d+)[.)])\s+(.+)$/;

function paragraphs(text: string): readonly Part[] {
  const parts: Part[] = [];
  for (const line of text.split('\n')) {
    if (line.trim() === '') continue;
    const [, number, item] = ITEM.exec(line) ?? [];
    // An item joins the last part only if that is a list of its kind. Blank lines add no part, so
    // they don't break a list, but a paragraph does: "1. a", "text", "2. b" gives two ordered
    // lists, the second starting at 2. Later numbers within a list aren't kept.
    const last = parts.at(-1);
    if (item === undefined) parts.push({ kind: 'p', text: line });
    else if (last && last.kind === (number ? 'ol' : 'ul')) last.items.push(item);
    else parts.push(number ? { kind: 'ol', items: [item], start: Number(number) } : { kind: 'ul', items: [item] });
  }
  return parts;
}
