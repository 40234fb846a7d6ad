/*
 * Sends one HTTP or HTTPS request through Node's own client modules and hands the answer back as a
 * web `Response`. The promise settles once the status and headers are in; the body then flows as a
 * stream, which `signal`, if given, can still end.
 */
import { request as plainRequest } from 'node:http';
import { request as secureRequest } from 'node:https';
import { Readable } from 'node:stream';

/**
 * `new Response` throws when one of these statuses comes with a body, so they get null.
 */
const STATUSES_WITHOUT_BODY = new Set([204, 205, 304]);

/** Like `fetch`, which gives up when an answer takes five minutes; here only the signal ends the wait. */
export function patientFetch(address: string | URL, init: RequestInit = {}): Promise<Response> {
  const { method = 'GET', headers, body, signal } = init;
  const url = new URL(address);
  const send = url.protocol === 'https:' ? secureRequest : plainRequest;
  return new Promise((answered, failed) => {
    const options = {
      method,
      headers: Object.fromEntries(new Headers(headers)),
      agent: false,
      ...(signal && { signal }),
    };
    const request = send(url, options, (answer) => {
      const status = answer.statusCode ?? 0;
      // A header sent twice, such as `set-cookie`, stays two pairs.
      const fields = Object.entries(answer.headersDistinct).flatMap(([name, values = []]) =>
        values.map((value): [string, string] => [name, value]),
      );
      const content = STATUSES_WITHOUT_BODY.has(status) ? null : (Readable.toWeb(answer) as ReadableStream<Uint8Array>);
      answered(new Response(content, { status, headers: fields }));
    });
    request.on('error', failed);
    request.end(typeof body === 'string' ? body : undefined);
  });
}
