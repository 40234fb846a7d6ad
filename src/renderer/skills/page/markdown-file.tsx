/*
 * Shows a skill's Markdown with its front matter as a list of names and values above the body. The
 * body goes through the same renderer as answers, while AddressDrawing hands that renderer
 * replacements for pictures and links. Pictures are drawn only from data embedded in the text, and
 * links become plain spans.
 */
import type { ReactNode } from 'react';
import { AnswerMarkdown } from '../../answer/answer-markdown.tsx';
import { AddressDrawing } from '../../answer/drawing/address-drawing.ts';
import { putPicturesBack } from '../../answer/markdown/embedded-pictures.ts';
import { splitSkillFrontMatter } from '../bundles/front-matter.ts';

/** Somebody else has written it: it loads nothing from outside and leads nowhere. */
export function MarkdownFile({ text }: { readonly text: string }) {
  const { fields, body } = splitSkillFrontMatter(text);
  // Fields with blank values are left out, and with none remaining the list and its border aren't
  // drawn.
  const filled = [...fields].filter(([, value]) => value.trim() !== '');
  return (
    <div className="flex flex-col gap-5">
      {filled.length > 0 && (
        <dl className="flex flex-col gap-2 border-b border-border pb-4 text-small">
          {filled.map(([key, value]) => (
            <div key={key} className="flex gap-3">
              <dt className="w-28 shrink-0 truncate font-mono text-muted-foreground" title={key}>
                {key}
              </dt>
              <dd className="min-w-0 flex-1 whitespace-pre-line wrap-anywhere">{value}</dd>
            </div>
          ))}
        </dl>
      )}
      <AddressDrawing value={INERT}>
        <AnswerMarkdown text={body} running={false} status="complete" />
      </AddressDrawing>
    </div>
  );
}

const DANGEROUS = /^(?:javascript|data|file|vbscript):/i;

/**
 * The result is only a tooltip. Trimming comes first so that leading spaces don't hide the scheme.
 */
const skillLinkUrl = (url: string) => (DANGEROUS.test(url.trim()) ? '' : url);
const skillImageUrl = (url: string) => (url.startsWith('data:image/') ? url : '');

const INERT = {
  // Embedded pictures have to be put back before the check, which looks for data:image/ at the
  // start of the address.
  pictureUrl: (url: string, pictures: readonly string[]) => skillImageUrl(putPicturesBack(url, pictures)),
  Picture: SkillPicture,
  Link: InertLink,
};

/**
 * An empty src means the address was turned down, so words stand in its place, with the alt text
 * if there is one.
 */
function SkillPicture({ src, alt }: { readonly src: string; readonly alt: string }) {
  if (src) return <img src={src} alt={alt} className="max-w-full outline -outline-offset-1 outline-border" />;
  return <span className="text-muted-foreground">[картинка по внешнему адресу не показана{alt && `: ${alt}`}]</span>;
}

function InertLink({ href, children }: { readonly href: string; readonly children: ReactNode }) {
  return (
    <span title={skillLinkUrl(href)} className="underline decoration-dotted underline-offset-4">
      {children}
    </span>
  );
}
