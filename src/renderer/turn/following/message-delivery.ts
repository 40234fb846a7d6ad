import type { ChatResult, FolderConsentRequest } from '../../../shared/chat-result.ts';
import type { SessionRef } from '../../../shared/engine-session.ts';
import type { PromptPart, PromptRequest, TurnPreset } from '../../../shared/prompt-request.ts';
import { turnActivity } from '../../engine/turn-activity.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { skillTokensIn } from '../../skills/skill-mentions.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import { type MessageRecord, type ThreadMessage, userText } from '../../thread-runtime/thread-message.ts';
import { askedAgain, buildPromptParts, storedOriginals } from './prompt-parts.ts';
import { stopped } from './turn-stop.ts';

/** What goes along with a chat's messages, as it is at the moment of sending. */
export interface DeliveryDeps {
  getSkillNames(): readonly string[];
  workingDirectory(): string | null;
  preset?(): TurnPreset | null;
  /** True when the person lets the folder's own rules hold. */
  askFolderConsent?(request: FolderConsentRequest, sessionID: string, stop: AbortSignal): Promise<boolean>;
}

export type SendOutcome = 'cancelled' | ChatResult<null>;

/** The engine's question whose place a message takes. */
export interface ReplacedQuestion extends NonNullable<PromptRequest['replaces']> {
  /** What the chat knows it by. */
  readonly id: string;
  /** Of a note, which says more to the model than to the person. */
  readonly parts?: readonly PromptPart[];
}

export type SentMessage = MessageRecord & Pick<ThreadMessage, 'id'>;

export interface OutgoingMessage {
  readonly session: SessionRef;
  readonly message: SentMessage;
  readonly modelID: string;
  readonly startedAt: number;
  readonly replaces: ReplacedQuestion | null;
  /** Called right before the engine is asked, each time. */
  onLeave(): void;
}

/** Brings one message to the engine. */
export interface MessageDelivery {
  send(attachments: readonly Attachment[]): Promise<SendOutcome>;
  /** Whether the engine has the message: a stop that comes while it is being handed over may come too late. */
  arrived(): Promise<boolean>;
}

const placeOf = ({ messageID, after, isAskedAnew }: ReplacedQuestion) => ({ messageID, after, isAskedAnew });

export function createMessageDelivery(
  deps: DeliveryDeps,
  { session, message, modelID, startedAt, replaces, onLeave }: OutgoingMessage,
  stop: AbortSignal,
): MessageDelivery {
  const { chat } = bridge();
  let answer: Promise<ChatResult<null>> | null = null;

  const request = (parts: readonly PromptPart[], fileIds: readonly string[]): PromptRequest => {
    const preset = deps.preset?.();
    return {
      ...session,
      modelID,
      parts,
      ...(fileIds.length > 0 && { fileIds }),
      workingDirectory: deps.workingDirectory(),
      busyElsewhere: turnActivity().busyExcept(session.sessionID),
      filesWaitedMs: Date.now() - startedAt,
      ...(preset && { preset }),
      ...(replaces && { replaces: placeOf(replaces) }),
    };
  };

  const prompt = (parts: readonly PromptPart[], fileIds: readonly string[]): Promise<SendOutcome> => {
    onLeave();
    answer = chat.prompt(request(parts, fileIds)).catch(refusalOf);
    return Promise.race([answer, stopped(stop)]);
  };

  const consented = async (consent: FolderConsentRequest) => {
    if (!(await deps.askFolderConsent?.(consent, session.sessionID, stop))) return false;
    const { directory, state } = consent;
    return (await chat.allowFolderRules({ directory, state }).catch(refusalOf)).ok;
  };

  return {
    async send(attachments) {
      const note = replaces?.parts;
      const text = userText(message.content);
      const skills = [...(message.metadata?.custom.skills ?? []), ...skillTokensIn(text, deps.getSkillNames())];
      const parts = note
        ? askedAgain(note, startedAt)
        : buildPromptParts({ id: message.id, askedAt: startedAt, skills, text, attachments });
      if (parts.length === 0) return { ok: false, reason: '' };
      if (stop.aborted) return 'cancelled';
      const fileIds = storedOriginals(attachments);
      let outcome = await prompt(parts, fileIds);
      if (outcome !== 'cancelled' && !outcome.ok && outcome.consent && (await consented(outcome.consent))) {
        outcome = stop.aborted ? 'cancelled' : await prompt(parts, fileIds);
      }
      return outcome !== 'cancelled' && !outcome.ok && stop.aborted ? 'cancelled' : outcome;
    },
    async arrived() {
      return (await answer)?.ok ?? false;
    },
  };
}
