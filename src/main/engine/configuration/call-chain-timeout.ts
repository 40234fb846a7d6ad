import { z } from 'zod';
import type { BoxReply } from '../../../shared/box-reply.ts';

const GATEWAY_TIMEOUT_SLACK_MS = 5000;
export const FALLBACK_GATEWAY_TIMEOUT_MS = 125_000;

const connectorsSchema = z.object({ callChainTimeoutMs: z.int().positive() });

/** How long the server lets a connector's call take in all; null where it doesn't say. */
export async function readCallChainTimeout(readConnectors: () => Promise<BoxReply>): Promise<number | null> {
  const reply = await readConnectors();
  if (reply.outcome !== 'response' || reply.status !== 200) return null;
  return connectorsSchema.safeParse(reply.body).data?.callChainTimeoutMs ?? null;
}

/** The engine waits a little longer than the server, whose answer says what went wrong. */
export function gatewayTimeoutMs(callChainTimeoutMs: number | null): number {
  return callChainTimeoutMs === null ? FALLBACK_GATEWAY_TIMEOUT_MS : callChainTimeoutMs + GATEWAY_TIMEOUT_SLACK_MS;
}
