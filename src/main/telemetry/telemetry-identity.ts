import { z } from 'zod';
import type { BoxReply } from '../../shared/box-reply.ts';
import type { TelemetryGate } from './telemetry-gate.ts';

const meSchema = z.object({
  user: z.object({ id: z.string(), email: z.string(), role: z.string().nullish() }),
});

/** Keeps error reporting informed of who works with the program. */
export interface TelemetryIdentity {
  signedIn(): Promise<void>;
  signedOut(): void;
  /** Asks again where the last question had no answer. */
  ensure(): Promise<void>;
}

export interface TelemetryIdentityDeps {
  /** `GET /v1/me`. */
  ask(): Promise<BoxReply>;
  readonly telemetry: Pick<TelemetryGate, 'identify'>;
}

export function createTelemetryIdentity({ ask, telemetry }: TelemetryIdentityDeps): TelemetryIdentity {
  /** Raised by every newer question and by a sign-out: an answer to an older one is void. */
  let turn = 0;
  let state: 'signed-out' | 'unknown' | 'asking' | 'identified' = 'signed-out';

  const identify = async () => {
    const asked = ++turn;
    state = 'asking';
    const reply = await ask().catch((): BoxReply => ({ outcome: 'unreachable' }));
    if (asked !== turn) return;
    const body = reply.outcome === 'response' && reply.status === 200 ? reply.body : null;
    const user = meSchema.safeParse(body).data?.user;
    state = user ? 'identified' : 'unknown';
    if (user) telemetry.identify({ id: user.id, email: user.email, role: user.role ?? null });
  };

  return {
    signedIn: identify,
    signedOut() {
      turn++;
      state = 'signed-out';
      telemetry.identify(null);
    },
    async ensure() {
      if (state === 'unknown') await identify();
    },
  };
}
