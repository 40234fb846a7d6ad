import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Witnesses } from './witnesses.ts';

/** A small site to try a browser on, in this process. */
export interface Site extends Witnesses {
  /** An address of this machine that isn't loopback. */
  readonly host: string;
  readonly port: number;
  readonly origin: string;
  /** The same pages under another host: to a browser that is another site. */
  readonly other: string;
  /** The same over https, with a certificate that nobody vouches for. */
  readonly secure: string;
  /** What it was asked for, such as "GET /fields". */
  readonly asked: readonly string[];
  readonly witnessed: boolean;
  /** From now on it shows another certificate. */
  renewCertificate(): void;
  close(): Promise<void>;
}

export interface Visit {
  readonly site: Site;
  readonly request: IncomingMessage;
  readonly response: ServerResponse;
}
