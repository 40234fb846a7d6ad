/*
 * Draws the sign of a footnote and the note itself, which find each other by an address made of
 * the answer's id and the label; both must build it alike.
 */
import { type ReactNode, use } from 'react';
import { AnswerContext } from '../answer-context.ts';

/** The sign in the text that leads to a footnote. */
export function FootnoteSign({ label }: { readonly label: string }) {
  const { id, notes } = use(AnswerContext);
  // A label without a note stays plain text. The data attribute lets copied tables leave the sign
  // out.
  return <sup data-footnote-sign="">{notes.has(label) ? <a href={`#${id}-${label}`}>{label}</a> : label}</sup>;
}

export function Footnote({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  const { id } = use(AnswerContext);
  return (
    <div id={`${id}-${label}`} className="answer-note">
      <sup>{label}</sup>
      <div>{children}</div>
    </div>
  );
}
