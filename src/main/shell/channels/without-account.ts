/*
 * Chooses the answer for a request that found no seated account: an idle engine state or a refusal
 * worded by whether the person is signed in.
 */
import type { RequestKey } from '../../../bridge/channels.ts';
import { type ChatRefusal, refusal } from '../../../shared/chat-result.ts';
import type { PublicEngineState } from '../../../shared/engine-state.ts';

const ENGINE_WITHOUT_ACCOUNT: PublicEngineState = { status: 'idle', reason: 'catalog-unavailable' };

export function withoutAccount(key: RequestKey, signedIn: boolean): PublicEngineState | ChatRefusal {
  // These two channels answer with an engine state, so a refusal would have the wrong shape.
  if (key === 'chatEnsureEngine' || key === 'chatEngineState') return ENGINE_WITHOUT_ACCOUNT;
  return refusal(
    signedIn ? 'Нет связи с сервером Orvanta. Попробуйте ещё раз чуть позже.' : 'Войдите в Orvanta, чтобы продолжить.',
  );
}
