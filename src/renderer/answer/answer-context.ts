import { createContext } from 'react';
import type { LiftedText } from './markdown/embedded-pictures.ts';
import { type Definitions, NOTHING_DEFINED } from './markdown/parse-markdown.ts';

interface AnswerContext extends Definitions {
  /** Long ones, of which the text has only tokens. */
  readonly pictures: LiftedText['pictures'];
  /** Makes the places that an answer's own links lead to unlike those of other answers. */
  readonly id: string;
}

export const AnswerContext = createContext<AnswerContext>({ ...NOTHING_DEFINED, pictures: [], id: '' });
