import { type RefObject, useLayoutEffect, useState } from 'react';
import type { ComposerSkill } from '../skills/skill-mentions.ts';
import { SkillAwareText } from './skill-aware-text.tsx';

/** More than a field can show at a time. */
const LONGEST_VIEW_CHARS = 5000;

interface MentionsInViewProps {
  readonly field: RefObject<HTMLTextAreaElement | null>;
  readonly text: string;
  readonly skills: readonly ComposerSkill[];
  readonly onCaret: (offset: number) => void;
  /** Lays letters out as the field does. */
  readonly className: string;
}

/** Marks the mentions of skills over a field that shows its letters itself. */
export function MentionsInView({ field, text, skills, onCaret, className }: MentionsInViewProps) {
  const [{ start, top }, setView] = useState({ start: 0, top: 0 });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text moves what is in view
  useLayoutEffect(() => {
    const area = field.current;
    if (area === null) return;
    const follow = () => setView((last) => firstRowInView(area) ?? last);
    follow();
    area.addEventListener('scroll', follow);
    const resized = new ResizeObserver(follow);
    resized.observe(area);
    return () => {
      area.removeEventListener('scroll', follow);
      resized.disconnect();
    };
  }, [field, text]);
  return (
    <div className={`relative text-transparent **:data-skill-token:text-transparent ${className}`} style={{ top }}>
      <SkillAwareText
        text={text.slice(start, start + LONGEST_VIEW_CHARS)}
        skills={skills}
        onCaret={(offset) => onCaret(start + offset)}
      />
    </div>
  );
}

/** Where the text of the field's first visible row begins, and how far that row is from the field's top. */
function firstRowInView(area: HTMLTextAreaElement): { readonly start: number; readonly top: number } | null {
  const box = area.getBoundingClientRect();
  // At the ends of the row, where no mention lies over the field.
  const [first, last] = [1, area.clientWidth - 1].map((x) =>
    document.caretPositionFromPoint(box.left + x, box.top + 1),
  );
  const caret = last?.getClientRect();
  if (!first || !last || !caret || first.offsetNode !== area || last.offsetNode !== area) return null;
  const rowHeight = Number.parseFloat(getComputedStyle(area).lineHeight);
  return { start: Math.min(first.offset, last.offset), top: caret.top + (caret.height - rowHeight) / 2 - box.top };
}
