/*
 * Draws a picture as a button that hands itself to the viewer when pressed, and works out the
 * frame that holds its place in the page. The image is tied to its full address, which the gallery
 * reads back later.
 */
import type { CSSProperties, MouseEvent } from 'react';
import { shownName } from '../../shared/hidden-characters.ts';
import { mergeClasses } from '../kit/merge-classes.ts';
import { type PictureSize, thumbnailBox } from './picture-size.ts';
import { rememberAddress, usePictureSource } from './picture-source.ts';
import { viewPicture } from './viewer-state.ts';

interface ViewablePictureProps {
  readonly url: string;
  readonly name: string;
  readonly className?: string;
  readonly pictureClassName?: string;
  readonly style?: CSSProperties;
  readonly onBroken: () => void;
}

/** A picture that opens large. Its edge shows where a white one ends. */
export function ViewablePicture({ url, name, className, pictureClassName, style, onBroken }: ViewablePictureProps) {
  // Undefined while a long address is being turned into a short one; the image has no src until
  // then.
  const source = usePictureSource(url);
  const view = (click: MouseEvent<HTMLElement>) => {
    // Keeps the press from also setting off a link or another handler around the picture.
    click.preventDefault();
    click.stopPropagation();
    viewPicture(click.currentTarget);
  };
  return (
    <button
      type="button"
      aria-label={`Открыть картинку ${shownName(name)}`}
      onClick={view}
      className={mergeClasses('block max-w-full cursor-zoom-in! overflow-hidden', className)}
      style={style}
    >
      <img
        ref={(image) => {
          // Runs with null when the image goes, hence the check. The url is kept, since source may
          // be a short address that can't be copied or saved.
          if (image) rememberAddress(image, url);
        }}
        data-viewable=""
        src={source}
        alt={name}
        decoding="async"
        referrerPolicy="no-referrer"
        onError={onBroken}
        className={mergeClasses(
          'size-full rounded-[inherit] object-scale-down text-transparent outline -outline-offset-1 outline-border',
          pictureClassName,
        )}
      />
    </button>
  );
}

/** The room that a picture takes up, before it loads as well as after. */
export function frameFor(size: PictureSize | null, limit: number): CSSProperties {
  // Height is left to the ratio, so a frame narrowed by its surroundings keeps its shape: 1000 by
  // 500 under 200 gives a width of 400 and 400 / 200.
  const { width, height } = thumbnailBox(size, limit);
  return { width, aspectRatio: `${width} / ${height}` };
}
