import { z } from 'zod';
import { blenderCall } from './blender-code.ts';
import { type BlenderReply, type BlenderRequest, BlenderSocketError, type SendToBlender } from './blender-socket.ts';
import type { BlenderOwners, PortOwner } from './port-owners.ts';

/** Where the add-on listens. */
export const BLENDER_PORT = 9876;

const BLENDER_IMAGE = /^blender(?:\.exe)?$/i;
const IDENTIFY_TIMEOUT_MS = 5000;
const IDENTIFY_REPLY_BYTES = 16_384;

const identitySchema = z.object({
  application: z.literal('blender'),
  pid: z.number(),
  version: z.array(z.number()).readonly(),
  background: z.boolean(),
  /** Whether add-ons may reach the network. */
  online: z.boolean(),
  /** Null while it isn't installed and enabled. */
  addon: z.object({ module: z.string(), version: z.string() }).readonly().nullable(),
});
/** What Blender says of itself. */
export type BlenderIdentity = Readonly<z.infer<typeof identitySchema>>;

export const readIdentity = (value: unknown): BlenderIdentity | null => identitySchema.safeParse(value).data ?? null;

/** Who is at the other end. "unverified": nobody can say; "exposed": Blender, but it obeys the network, too. */
export type BlenderLinkState =
  | { readonly kind: 'absent' | 'several' | 'exposed' | 'unverified' | 'busy' }
  | { readonly kind: 'foreign'; readonly program: string | null }
  | { readonly kind: 'connected'; readonly identity: BlenderIdentity; readonly windows: number };

/** The way into the Blender that runs. Its port asks for no password, so nothing is sent before `check` says "connected". */
export interface BlenderLink {
  check(): Promise<BlenderLinkState>;
  /** Fails with a `BlenderSocketError`. */
  send(request: BlenderRequest): Promise<BlenderReply>;
}

interface BlenderLinkDeps {
  readonly send: SendToBlender;
  readonly owners: BlenderOwners;
  readonly port?: number;
}

export function createBlenderLink({ send, owners, port = BLENDER_PORT }: BlenderLinkDeps): BlenderLink {
  async function identify({ pid, image }: PortOwner): Promise<BlenderLinkState> {
    const foreign = { kind: 'foreign', program: image } as const;
    try {
      const { status, result } = await send({
        code: blenderCall('identify()'),
        strictJson: true,
        timeoutMs: IDENTIFY_TIMEOUT_MS,
        maxReplyBytes: IDENTIFY_REPLY_BYTES,
      });
      const identity = status === 'ok' ? readIdentity(result) : null;
      if (identity?.pid !== pid || !identity.addon) return foreign;
      return { kind: 'connected', identity, windows: await owners.blenderWindows().catch(() => 1) };
    } catch (error) {
      const failure = error instanceof BlenderSocketError ? error.failure : null;
      if (failure === 'timeout') return { kind: 'busy' };
      return failure === 'refused' ? { kind: 'absent' } : foreign;
    }
  }

  return {
    async check() {
      const listeners = await owners.listeners(port).catch(() => null);
      if (!listeners) return { kind: 'unverified' };
      const [owner, ...others] = listeners;
      if (!owner) return { kind: 'absent' };
      if (others.length > 0) return { kind: 'several' };
      if (owner.exposed) return { kind: 'exposed' };
      if (owner.image === null) return { kind: 'unverified' };
      return BLENDER_IMAGE.test(owner.image) ? identify(owner) : { kind: 'foreign', program: owner.image };
    },
    send,
  };
}
