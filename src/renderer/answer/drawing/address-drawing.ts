import { type ComponentProps, type ComponentType, createContext } from 'react';
import { answerUrlTransform } from '../markdown/embedded-pictures.ts';
import { AnswerImage } from './answer-image.tsx';
import { AnswerLink } from './answer-link.tsx';

interface DrawnAddresses {
  /** Empty for a picture that may not be shown. */
  readonly pictureUrl: typeof answerUrlTransform;
  readonly Picture: ComponentType<ComponentProps<typeof AnswerImage>>;
  readonly Link: ComponentType<ComponentProps<typeof AnswerLink>>;
}

/** How links and pictures are drawn: texts that aren't answers may have other rules. */
export const AddressDrawing = createContext<DrawnAddresses>({
  pictureUrl: answerUrlTransform,
  Picture: AnswerImage,
  Link: AnswerLink,
});
