/*
 * Turns each request to the site into a response. The path is tried in a fixed order: special
 * answers, scripts, fonts, the shared style sheet and script, then the HTML pages of the folder,
 * with a 404 page when nothing fits. A page is put into the layout, and its marks are filled from
 * the site, the request and the answer that asked for it. Plain answers end in the function that
 * `send` returns, which sets the headers and ends the response; redirects and downloads write to
 * the response themselves. Nothing about a visitor is kept here between requests.
 */
import { existsSync, readFileSync } from 'node:fs';
import type { IncomingMessage, OutgoingHttpHeaders } from 'node:http';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { setTimeout as pause } from 'node:timers/promises';
import { escapeHtml } from '../../src/shared/escape-html.ts';
import { drawChart } from '../box/language-model/draw-chart.ts';
import type { Site, Visit } from './site.ts';
import { guideInEnglish, smallPdf } from './small-pdf.ts';
import { WITNESS_SCRIPT } from './witnesses.ts';

const FOLDER = import.meta.dirname;
const FONTS = join(FOLDER, '../../node_modules/@expo-google-fonts/onest');
/**
 * The whole Authorization header as a browser sends it for Basic: the scheme, then name and
 * password joined by a colon in base64. `/office` compares it as one string.
 */
const STAFF = `Basic ${Buffer.from('guest:guest').toString('base64')}`;

const ICON = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 32 32"><rect width="32" height="32" rx="8" fill="#0f5b63"/><path d="M5 13q5.500-6 11 1 5.500-7 11-1-6-2-11 5-5-7-11-5z" fill="#fff"/><path d="M5 24q2.750-3 5.500 0t5.500 0 5.500 0 5.500 0" fill="none" stroke="#ffc845" stroke-width="2.500"/></svg>`;

/** By the names that the pages use for them. */
const SCRIPTS: Readonly<Record<string, string>> = {
  '/witness.js': WITNESS_SCRIPT,
  '/worker.js': `setInterval(() => postMessage(Math.round(performance.now() / 1000)), 1000); postMessage(0);`,
  '/shared-worker.js': `let guests = 0; onconnect = ({ ports: [port] }) => port.postMessage(++guests);`,
  '/strict.js': `
    import { press } from '/site.js';
    press({
      markup: () => { document.querySelector('output').innerHTML = '<b>Груз</b>'; },
      run: () => new Function('return 6 * 7')(),
      count: () => 'Ящиков: 42',
    });`,
  '/service-worker.js': `
    onactivate = (event) => event.waitUntil(clients.claim());
    onfetch = (event) => {
      if (event.request.url.endsWith('/from-the-hold')) event.respondWith(new Response('Груз из трюма, без сети'));
      else if (event.request.url.includes('/pass-on')) event.respondWith(fetch(event.request));
    };`,
};

type Answer = (visit: Visit & { readonly query: URLSearchParams }) => void | Promise<void>;

/** What more than a page of the folder is behind an address. */
const ANSWERS: Readonly<Record<string, Answer>> = {
  '/favicon.ico': send('image/svg+xml', ICON),
  '/chart.png': (visit) =>
    send('image/png', Buffer.from(drawChart([180, 240, 310, 520, 610, 480]).split(',')[1] ?? '', 'base64'))(visit),
  '/ticket.pdf': send('application/pdf', smallPdf([['Chaika - 14:20 - A7']])),
  '/guide.pdf': send('application/pdf', smallPdf(guideInEnglish())),
  '/plain.txt': send('text/plain; charset=utf-8', 'Отправление в 14:20, причал № 3.\n'),

  '/seen': (visit) => {
    // Cookie and authorization default to an empty string, so the JSON has them even when the
    // browser sent none. The other two have no default, and `JSON.stringify` leaves out what is
    // undefined.
    const {
      cookie = '',
      authorization = '',
      'accept-language': languages,
      'user-agent': browser,
    } = visit.request.headers;
    const { method } = visit.request;
    send('application/json', JSON.stringify({ method, cookie, authorization, languages, browser }))(visit);
  },
  '/board': ({ response, query }) => {
    // Encoding keeps semicolons and Cyrillic letters, which would break the header, out of the
    // value. Max-Age is 365 days of 86,400 seconds, so the cookie outlives the browser's session.
    const cookie = `passenger=${encodeURIComponent(query.get('name') ?? '')}; Max-Age=31536000; Path=/; HttpOnly`;
    response.writeHead(303, { 'set-cookie': cookie, location: '/login' }).end();
  },
  '/office': (visit) => {
    if (visit.request.headers.authorization === STAFF) return page(visit, 'office');
    // Has to be set before `page`, which ends the response. Together with the 401 it makes the
    // browser ask for a name and password.
    visit.response.setHeader('www-authenticate', 'Basic realm="Harbour office", charset="UTF-8"');
    return page(visit, 'office-closed', 401);
  },
  '/received': async (visit) => {
    const { 'content-type': type = '' } = visit.request.headers;
    // `Response` serves as the form parser here. It needs the request's own content type, because
    // that says how the body is encoded and, for multipart, holds the boundary. A body that isn't
    // a form makes this reject, and the rejection goes up through `answerOf`.
    const form = await new Response(await buffer(visit.request), { headers: { 'content-type': type } }).formData();
    const rows = [...form].map(([name, value]) => {
      const text = typeof value === 'string' ? value : `${value.name}, ${value.size} байт`;
      return `<tr><th>${escapeHtml(name)}</th><td>${escapeHtml(text)}</td></tr>`;
    });
    await page(visit, 'received', 200, { rows: rows.join('') });
  },

  '/messages': echo,
  '/pass-on/messages': echo,

  /** `?mb=` makes it larger, `?seconds=` keeps it waiting. */
  '/download': async ({ response, query }) => {
    await pause(Number(query.get('seconds') ?? 0) * 1000);
    const name = query.get('name') ?? 'Расписание.txt';
    // The text is repeated until the buffer is full. Without `mb` that is 64 bytes; `?mb=2` gives
    // 2,097,152.
    const content = Buffer.alloc(Math.max(64, Number(query.get('mb') ?? 0) * 1024 * 1024), 'Паром «Чайка», 14:20\n');
    response.writeHead(200, { ...attachment(name), 'content-length': content.length }).end(content);
  },
  '/download/broken': async ({ response }) => {
    // Promises 1,000,000 bytes, but the text below comes to 44,000: 44 bytes in UTF-8, a thousand
    // times. When the connection is then cut, the browser can tell that the download is
    // incomplete.
    response.writeHead(200, { ...attachment('Карта залива.txt'), 'content-length': 1_000_000 });
    response.write('Здесь карта обрывается.\n'.repeat(1000));
    await pause(1000);
    response.destroy();
  },

  '/redirect': ({ response, query }) => {
    // Counts this redirect as done. With `times=3` the next addresses carry 2 and then 1, and the
    // third redirect leads to `to`. `URLSearchParams` encodes `to` anew at each step, so a target
    // with a query of its own arrives whole.
    const left = Number(query.get('times') ?? 1) - 1;
    const to = query.get('to') ?? '/';
    const next = left > 0 ? `/redirect?${new URLSearchParams({ to, times: String(left) })}` : to;
    response.writeHead(302, { location: next }).end();
  },
  '/round-and-round': ({ response }) => void response.writeHead(302, { location: '/round-and-round' }).end(),
  '/silent': () => {},
  '/endless-icon': async ({ response }) => {
    response.writeHead(200, { 'content-type': 'image/png' });
    // The response is never ended from this side; the loop stops once the connection is gone.
    while (!response.destroyed) {
      response.write(Buffer.alloc(64 * 1024, 7));
      await pause(20);
    }
  },
  '/new-certificate': ({ site, response }) => {
    // Renewing cuts all connections, this one too: it waits until the answer has left.
    response.writeHead(303, { location: '/certificate' }).end(() => site.renewCertificate());
  },
};

async function echo(visit: Visit): Promise<void> {
  send('text/plain; charset=utf-8', await buffer(visit.request))(visit);
}

/** A page's own policy, where it has one. */
const POLICIES: Readonly<Record<string, string>> = {
  strict:
    "default-src 'none'; script-src 'self'; connect-src 'self'; style-src 'self'; font-src 'self'; img-src 'self'; require-trusted-types-for 'script'",
};

export async function answerOf(visit: Visit): Promise<void> {
  // `request.url` normally holds just path and query, so the origin is needed to parse it. The
  // tables below are looked up by the path alone.
  const { pathname, searchParams: query } = new URL(visit.request.url ?? '/', visit.site.origin);
  const answer = ANSWERS[pathname];
  if (answer) return answer({ ...visit, query });
  const script = SCRIPTS[pathname];
  if (script) return send('text/javascript; charset=utf-8', script)(visit);
  // `\w+` lets neither dots nor slashes through, so the path stays within the font folder:
  // `/onest-400Regular.ttf` leads to `400Regular/Onest_400Regular.ttf`. A weight that isn't there
  // falls through to the pages below.
  const [, weight] = /^\/onest-(\w+)\.ttf$/.exec(pathname) ?? [];
  if (weight) {
    const font = join(FONTS, weight, `Onest_${weight}.ttf`);
    if (existsSync(font)) return send('font/ttf', readFileSync(font))(visit);
  }
  if (pathname === '/site.css') return send('text/css; charset=utf-8', fileOf('site.css'))(visit);
  if (pathname === '/site.js') return send('text/javascript; charset=utf-8', fileOf('site.js'))(visit);
  // Whatever follows a known name belongs to that page: addresses with secrets in their paths are tried out, too.
  const [, name = ''] = /^\/([a-z-]*)/.exec(pathname) ?? [];
  // `/login/abc` gives `login`, and `/` gives an empty name and so `start`. The name can hold only
  // small letters and hyphens, so it can't lead out of the folder.
  if (existsSync(join(FOLDER, 'pages', `${name || 'start'}.html`))) return page(visit, name || 'start');
  return page(visit, 'missing', 404);
}

const fileOf = (path: string) => readFileSync(join(FOLDER, path), 'utf8');

/** Read anew each time, so that an edit shows with the next visit. */
async function page(visit: Visit, name: string, status = 200, more: Readonly<Record<string, string>> = {}) {
  const content = fileOf(`pages/${name}.html`);
  const [, title = ''] = /<h1>(.*?)<\/h1>/s.exec(content) ?? [];
  // Later entries win: what the caller passes in `more` replaces a value of the same name.
  const values: Readonly<Record<string, string>> = { title, content, ...places(visit.site, visit.request), ...more };
  // Values are filled in turn, since `%content%` in the layout brings in a page with marks of its
  // own. A mark with no value stays as it is written.
  const filled = (text: string): string =>
    text.replace(/%([a-z]+)%/g, (mark, key: string) => (key in values ? filled(values[key] ?? '') : mark));
  visit.response.statusCode = status;
  const policy = POLICIES[name];
  send('text/html; charset=utf-8', filled(fileOf('layout.html')), {
    ...(policy && { 'content-security-policy': policy }),
  })(visit);
}

/** As a page calls them. Each of the two sites calls the other one so. */
function places({ origin, other, secure, port, witnessed }: Site, { headers }: IncomingMessage) {
  // Host and port as the browser asked for them. If they are those of `other`, the page is being
  // seen there, and its link to the other site has to lead back to `origin`.
  const here = headers.host ?? '';
  return {
    here,
    other: new URL(other).host === here ? origin : other,
    secure,
    plain: origin,
    witness: witnessed ? '<script src="/witness.js"></script>' : '',
    loopback: `http://127.0.0.1:${port}`,
  };
}

/**
 * Takes the content first and the visit later, so one entry of the table can serve many requests
 * with content built once. The given headers come after the two defaults and can replace them;
 * `no-store` keeps the browser from answering out of its cache.
 */
function send(type: string, content: string | Uint8Array, headers: OutgoingHttpHeaders = {}) {
  return ({ response }: Visit) => {
    response.setHeader('content-type', type);
    response.setHeader('cache-control', 'no-store');
    for (const [name, value] of Object.entries(headers)) response.setHeader(name, value ?? '');
    response.end(content);
  };
}

const attachment = (name: string) => ({
  'content-type': 'application/octet-stream',
  'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name)}`,
});
