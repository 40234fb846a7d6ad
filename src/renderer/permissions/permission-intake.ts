import type { PermissionReply } from '../../shared/permission-reply.ts';
import type { PermissionRequest } from './permission-request.ts';
import type { AutomaticReply, PermissionRouting } from './request-routing.ts';
import type { ScriptCall } from './script-text.ts';

export interface RoutingPorts {
  /** Has the request wait for the person. */
  queue(request: PermissionRequest): void;
  shown(permissionID: string): void;
  /** False when the answer didn't arrive. */
  reply(reply: PermissionReply): Promise<boolean>;
  /** The answer with the text of the script that it allows. */
  scriptOf(reply: PermissionReply, script: ScriptCall): Promise<PermissionReply>;
}

type Route = (request: PermissionRequest) => PermissionRouting;

interface Parked {
  readonly request: PermissionRequest;
  readonly since: number;
}

/** Sees to it that each request is routed once and answered once, however often it is told. */
export class PermissionIntake {
  readonly #settled = new Set<string>();
  /** By id, the requests of chats that nobody knows yet. */
  readonly #parked = new Map<string, Parked>();
  #clock = 0;

  /** False when an automatic answer didn't arrive: the request can be taken again. */
  async take(request: PermissionRequest, route: Route, ports: RoutingPorts): Promise<boolean> {
    const { id } = request;
    if (this.#settled.has(id)) return true;
    const routing = route(request);
    if (routing.action === 'ignore') {
      if (!this.#parked.has(id)) this.#parked.set(id, { request, since: ++this.#clock });
      return true;
    }
    this.#parked.delete(id);
    if (routing.action === 'prompt') {
      ports.queue(routing.request);
      ports.shown(id);
      return true;
    }
    // The request may be told again while the answer is on its way.
    this.#settled.add(id);
    const arrived = await sendReply(routing, ports).catch(() => false);
    if (!arrived) this.#settled.delete(id);
    return arrived;
  }

  parked(): readonly PermissionRequest[] {
    return [...this.#parked.values()].map(({ request }) => request);
  }

  replied(permissionID: string): void {
    this.#parked.delete(permissionID);
    this.#settled.add(permissionID);
  }

  mark(): number {
    return this.#clock;
  }

  /** Drops what was parked by then and no longer waits. */
  forgetAbsent(isPresent: (request: PermissionRequest) => boolean, mark: number): void {
    for (const [id, { request, since }] of this.#parked) {
      if (since <= mark && !isPresent(request)) this.#parked.delete(id);
    }
  }

  reset(): void {
    this.#settled.clear();
    this.#parked.clear();
  }
}

async function sendReply({ reply, script }: AutomaticReply, ports: RoutingPorts): Promise<boolean> {
  return ports.reply(script ? await ports.scriptOf(reply, script) : reply);
}
