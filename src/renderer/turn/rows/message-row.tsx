import { type ComponentProps, use } from 'react';
import { createPiece } from '../../kit/create-piece.tsx';
import { StretchStageContext } from '../feed/stretch-stage.ts';

const Row = createPiece('article', 'message-row', 'group/row flex flex-col pt-1 empty:min-h-40');

/** The place of a message, which is there before its contents. */
export function MessageRow({ children, ...props }: ComponentProps<typeof Row>) {
  const stage = use(StretchStageContext);
  return <Row {...props}>{stage !== 'places' && children}</Row>;
}
