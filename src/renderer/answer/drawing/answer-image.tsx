/*
 * Shows a picture of an answer in one of four ways: an empty frame while its address still
 * arrives, a note when it can't be shown, a link when it lies elsewhere, and the picture itself
 * when the address holds its data. The order of the checks matters, since an address that is still
 * incomplete must not be reported as unavailable.
 */
import Picture from 'lucide-react/icons/image';
import { memo, useState } from 'react';
import { imageSize } from '../../pictures/picture-size.ts';
import { frameFor, ViewablePicture } from '../../pictures/viewable-picture.tsx';
import { AnswerLink } from './answer-link.tsx';

const HEIGHT = 256;
const UNTITLED = 'Картинка';

interface AnswerImageProps {
  /** Empty for what can't be shown. */
  readonly src: string;
  readonly alt: string;
  /** There is only its beginning yet. */
  readonly arriving: boolean;
}

export const AnswerImage = memo(function AnswerImage({ src, alt, arriving }: AnswerImageProps) {
  // Keeps the address that failed instead of a flag, so another `src` gets its own try.
  const [broken, setBroken] = useState<string | null>(null);
  // An empty `alt` falls back too.
  const name = alt || UNTITLED;
  if (arriving) return <span className="answer-picture" style={frameFor(imageSize(src), HEIGHT)} />;
  if (!src || src === broken) {
    return (
      <span data-find-skip="" className="text-muted-foreground">
        Картинка недоступна
      </span>
    );
  }
  // Fetched unasked, it would tell a stranger whatever the answer has put into its address.
  if (!src.startsWith('data:')) {
    return (
      <AnswerLink href={src}>
        <Picture aria-hidden="true" size="1em" className="mr-[0.35em] inline align-[-0.125em]" />
        {name}
      </AnswerLink>
    );
  }
  return (
    <ViewablePicture
      url={src}
      name={name}
      onBroken={() => setBroken(src)}
      className="answer-picture"
      pictureClassName="object-left"
      style={frameFor(imageSize(src), HEIGHT)}
    />
  );
});
