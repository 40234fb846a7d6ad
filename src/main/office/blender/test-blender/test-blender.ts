import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { blenderSocket } from '../blender-socket.ts';
import type { PortOwner } from '../port-owners.ts';

/** A Python with a small scene of Blender's, and an add-on that speaks as the real one does. */
export async function startTestBlender({ namesApart = false } = {}) {
  const flags = namesApart ? ['--names-apart'] : [];
  const blender = spawn('python3', ['-B', join(import.meta.dirname, 'addon.py'), ...flags], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  onTestFinished(() => void blender.kill());
  const [line] = await once(blender.stdout.setEncoding('utf8'), 'data');
  const { port, pid }: { port: number; pid: number } = JSON.parse(line);
  const send = blenderSocket(port);
  return {
    port,
    send,
    owner: { pid, exposed: false, image: 'blender.exe' } satisfies PortOwner,
    /** What a script leaves in `result`. */
    async run(code: string): Promise<unknown> {
      const reply = await send({ code, strictJson: true, timeoutMs: 10_000, maxReplyBytes: 1_000_000 });
      if (reply.status === 'error') throw new Error(reply.message);
      return reply.result;
    },
  };
}
