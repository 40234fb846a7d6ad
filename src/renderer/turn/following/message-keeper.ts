import type { SessionRef } from '../../../shared/engine-session.ts';
import type { Question } from '../../thread-runtime/thread.ts';

export interface LeavingMessage extends Question {
  readonly id: string;
  /** A message that got nowhere, of which this one was made. */
  readonly insteadOf?: string;
}

/** Keeps the person's messages until the engine has them. */
export interface MessageKeeper {
  /** A message sets out; the session is null while its chat is only being made. */
  leave(message: LeavingMessage, session: SessionRef | null): void;
  /** The engine has it. */
  arrived(messageId: string): void;
  /** The engine didn't get it, as far as is known: it is the person's again. */
  comeBack(messageId: string, way: WayBack): void;
}

interface WayBack {
  /** An open thread shows it, with the reason. */
  readonly isShown: boolean;
  /** It stands there in the place of an earlier message, and can be asked again there. */
  readonly isInPlace: boolean;
}
