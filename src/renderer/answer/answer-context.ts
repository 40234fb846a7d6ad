import { createContext } from 'react';
import { type Definitions, NOTHING_DEFINED } from './markdown/parse-markdown.ts';

interface AnswerContext extends Definitions {
  /** Makes the places that an answer's own links lead to unlike those of other answers. */
  readonly id: string;
}

export const AnswerContext = createContext<AnswerContext>({ ...NOTHING_DEFINED, id: '' });
