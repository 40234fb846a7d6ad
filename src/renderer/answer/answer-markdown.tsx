import { memo, useMemo } from 'react';

/** An answer's text; while it grows only its last paragraph is drawn again. */
export function AnswerMarkdown({ text }: { text: string }) {
  const paragraphs = useMemo(() => text.trim().split(/\n{2,}/), [text]);
  return paragraphs.map((paragraph, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a growing text never moves a paragraph
    <Paragraph key={index} text={paragraph} />
  ));
}

const Paragraph = memo(function Paragraph({ text }: { text: string }) {
  return <p className="whitespace-pre-wrap wrap-anywhere not-first:mt-4">{text}</p>;
});
