/*
 * Connects to the session's message bus and lets the program call other programs and hear their
 * signals over one socket. The way leads from finding the socket through the text login to the
 * exchange of binary messages. Calls wait in a map under their serial until an answer, an error,
 * the time limit or the closing of the socket settles them; signals go to listeners that pick out
 * their own.
 */
import { createConnection, type Socket } from 'node:net';
import { join } from 'node:path';
import { createListeners, type Dispose, throwApart } from '../../listeners.ts';
import { decodeMessage, encodeMessage, type Message } from './bus-message.ts';
import type { BusValue } from './wire-format.ts';

/** One object of a program on the bus, seen through one of its interfaces. */
interface BusObject {
  readonly destination: string;
  readonly path: string;
  readonly interface: string;
}

/** The bus on which the programs of a Linux desktop talk to each other. */
export interface SessionBus {
  /** Fails when the other program refuses, isn't there or stays silent. */
  call(object: BusObject, member: string, signature: string, values: readonly BusValue[]): Promise<readonly BusValue[]>;
  onSignal(
    object: Omit<BusObject, 'destination'>,
    member: string,
    listener: (body: readonly BusValue[]) => void,
  ): Dispose;
  /** The bus knows this connection by it. */
  readonly name: string;
  /**
   * Aborted when the socket closes; a connection is of no use from then on.
   */
  readonly closed: AbortSignal;
}

/** Connects to the session's bus at the first use and anew when it was lost. */
export function sessionBusConnector(): () => Promise<SessionBus> {
  let connection: Promise<SessionBus> | null = null;
  return async () => {
    // A failed attempt counts as no connection, so the next use tries again.
    const known = await connection?.catch(() => null);
    if (known && !known.closed.aborted) return known;
    connection = connectSessionBus();
    return connection;
  };
}

export async function connectSessionBus(env = process.env): Promise<SessionBus> {
  const path = socketPath(env);
  if (!path) throw new Error('This session has no message bus');
  const socket = createConnection(path);
  const received = await logIn(socket);
  return converse(socket, received);
}

/** The socket of the session's bus; null where the session has none. */
function socketPath(env: NodeJS.ProcessEnv): string | null {
  const address = env.DBUS_SESSION_BUS_ADDRESS;
  if (!address) return env.XDG_RUNTIME_DIR ? join(env.XDG_RUNTIME_DIR, 'bus') : null;
  // An address may list several ways, of which the first fitting `unix` one is taken.
  // `tcp:host=a;unix:abstract=/tmp/a%20b,guid=1` gives the kind `abstract` and the path
  // `/tmp/a%20b`.
  const [, kind, path] = /(?:^|;)unix:(?:[^;]*,)?(path|abstract)=([^,;]+)/.exec(address) ?? [];
  if (!path) return null;
  // A leading zero byte marks a name in Linux's abstract namespace, which has no file; escapes
  // such as `%20` are undone.
  return (kind === 'abstract' ? '\0' : '') + decodeURIComponent(path);
}

/** Settles with what came after the bus agreed. */
function logIn(socket: Socket): Promise<Buffer> {
  return new Promise((settle, fail) => {
    let answer = Buffer.alloc(0);
    const listen = (bytes: Buffer) => {
      // The answer may come in pieces, so they are gathered until the line is complete.
      answer = Buffer.concat([answer, bytes]);
      const end = answer.indexOf('\r\n');
      if (end === -1) return;
      // From here on the socket belongs to `converse`, which sets listeners of its own.
      socket.off('data', listen).off('error', fail).off('close', closed);
      if (!answer.toString('latin1').startsWith('OK ')) {
        socket.destroy();
        fail(new Error('The message bus refused this person'));
        return;
      }
      socket.write('BEGIN\r\n');
      settle(answer.subarray(end + 2));
    };
    const closed = () => fail(new Error('The message bus closed the connection'));
    socket.on('data', listen).once('error', fail).once('close', closed);
    // The user's number is sent as the hex form of its decimal digits: 1000 becomes `31303030`.
    const person = Buffer.from(String(process.getuid?.() ?? 0)).toString('hex');
    socket.write(`\0AUTH EXTERNAL ${person}\r\n`);
  });
}

const ANSWER_LIMIT_MS = 5_000;
const BUS: BusObject = {
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
};

async function converse(socket: Socket, alreadyReceived: Buffer): Promise<SessionBus> {
  const closed = new AbortController();
  const waiting = new Map<number, { settle(body: readonly BusValue[]): void; fail(reason: Error): void }>();
  const signals = createListeners<Message>(throwApart);
  let received = alreadyReceived;
  let serial = 0;

  const hear = (message: Message) => {
    if (message.kind === 'signal') signals.tell(message);
    // Serials begin at 1, so a message that answers nothing looks up 0 and finds no call. An
    // answer that comes after the time limit finds none either and is dropped.
    const asked = waiting.get(message.answers ?? 0);
    if (message.kind === 'answer') asked?.settle(message.body);
    if (message.kind === 'error') asked?.fail(new Error(`${message.errorName}: ${message.body[0] ?? ''}`));
  };
  socket.on('data', (bytes) => {
    received = Buffer.concat([received, bytes]);
    try {
      // One chunk may hold several messages or only a part of one; what is incomplete stays in
      // `received` for the next chunk.
      for (let next = decodeMessage(received); next; next = decodeMessage(received)) {
        received = received.subarray(next.length);
        hear(next.message);
      }
    } catch (fault) {
      // After unreadable bytes the start of the next message can't be found, so the connection
      // ends, and `close` fails the calls still waiting.
      socket.destroy(fault as Error);
    }
  });
  // Node throws an `error` event that nobody listens to; the cleanup is left to `close`, which
  // follows it.
  socket.on('error', () => {});
  socket.on('close', () => {
    closed.abort();
    for (const asked of waiting.values()) asked.fail(new Error('The message bus has closed'));
  });
  // An open connection alone doesn't keep the process running.
  socket.unref();

  const call: SessionBus['call'] = (object, member, signature, body) =>
    new Promise((settle, fail) => {
      // Thrown inside the promise, this reaches the caller as a rejection.
      if (socket.destroyed) throw new Error('The message bus has closed');
      const number = ++serial;
      const done = () => {
        clearTimeout(limit);
        waiting.delete(number);
      };
      const refuse = (reason: Error) => {
        done();
        fail(reason);
      };
      const limit = setTimeout(() => refuse(new Error(`${object.destination} did not answer`)), ANSWER_LIMIT_MS);
      waiting.set(number, {
        settle: (values) => {
          done();
          settle(values);
        },
        fail: refuse,
      });
      socket.write(encodeMessage({ kind: 'call', serial: number, ...object, member, signature, body }));
    });

  // The bus expects `Hello` before any other call and answers with the name it has given this
  // connection, such as `:1.7`.
  const [name] = await call(BUS, 'Hello', '', []);
  return {
    name: String(name),
    closed: closed.signal,
    call,
    onSignal(object, member, listener) {
      const rule = `type='signal',path='${object.path}',interface='${object.interface}',member='${member}'`;
      const stop = signals.add((message) => {
        // Signals asked for by other listeners arrive over the same socket, so each listener
        // compares for itself.
        const expected = message.path === object.path && message.interface === object.interface;
        if (expected && message.member === member) listener(message.body);
      });
      // If the bus refuses the rule, the local listener is taken away again.
      call(BUS, 'AddMatch', 's', [rule]).catch(stop);
      return () => {
        stop();
        call(BUS, 'RemoveMatch', 's', [rule]).catch(() => {});
      };
    },
  };
}
