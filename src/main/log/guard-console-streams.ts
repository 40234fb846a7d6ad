type ConsoleStream = Pick<NodeJS.EventEmitter, 'on' | 'listeners' | 'listenerCount'>;

/** Whoever started the program may close its console: that is no reason to end. */
export function guardConsoleStreams(streams: readonly ConsoleStream[]): void {
  for (const stream of streams) {
    if (!stream.listeners('error').includes(passOverClosedConsole)) stream.on('error', passOverClosedConsole);
  }
}

function passOverClosedConsole(this: ConsoleStream, error: NodeJS.ErrnoException): void {
  if (error.code === 'EIO' || error.code === 'EPIPE') return;
  if (this.listenerCount('error') === 1) throw error;
}
