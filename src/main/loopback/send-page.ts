/*
 * Answers a request from the system's browser with one small page that needs no further files.
 * sendPage writes the status and headers, then ends the response with the string that htmlPage
 * builds from the same PageForBrowser. Both rely on one style text: it is hashed when the module
 * loads and put into the page unchanged, so the header and the markup agree.
 */
import { createHash } from 'node:crypto';
import type { ServerResponse } from 'node:http';
import { escapeHtml } from '../../shared/escape-html.ts';

/** What the program says in the system's own browser. */
export interface PageForBrowser {
  readonly status: number;
  readonly heading: string;
  readonly text: string;
}

/**
 * The browser hashes the exact text between the style tags, so the line breaks at both ends count
 * too. A single space added around it in htmlPage would change the hash, and the page would appear
 * unstyled.
 */
const PAGE_STYLE = `
:root {
  color-scheme: light dark;
  --background: #f6f3ee; --card: #fffdfa; --border: #e4ded5;
  --foreground: #26211c; --muted: #6b6258; --mark: #cd3817;
}
@media (prefers-color-scheme: dark) {
  :root {
    --background: #141210; --card: #1c1916; --border: #2e2a26;
    --foreground: #ebe6df; --muted: #a79e93; --mark: #ff6a3d;
  }
}
* { box-sizing: border-box; margin: 0; }
body {
  min-height: 100vh; display: grid; place-items: center; padding: 2rem;
  background: var(--background); color: var(--foreground);
  font: 1rem/1.5 Onest, system-ui, sans-serif;
}
main {
  width: 100%; max-width: 28rem; padding: 2.5rem;
  background: var(--card); border: 1px solid var(--border); border-radius: 1rem;
}
.brand { display: flex; align-items: center; gap: 0.5rem; font-weight: 600; }
svg { width: 1.25rem; height: 1.25rem; fill: var(--mark); }
h1 { margin-top: 2rem; font-size: 1.5rem; line-height: 1.25; font-weight: 600; text-wrap: balance; }
h1 + p { margin-top: 0.5rem; color: var(--muted); text-wrap: pretty; }
@media (max-width: 30rem) {
  body { padding: 1rem; }
  main { padding: 1.5rem; }
  h1 { margin-top: 1.25rem; }
}
`;

/** The page may apply its own style and load nothing. */
const PAGE_CSP = `default-src 'none'; style-src 'sha256-${createHash('sha256').update(PAGE_STYLE).digest('base64')}'`;

/**
 * Ends the response, so the caller must not have sent headers before and can write nothing after.
 */
export function sendPage(response: ServerResponse, page: PageForBrowser): void {
  response.writeHead(page.status, {
    'content-type': 'text/html; charset=utf-8',
    'cache-control': 'no-store',
    'referrer-policy': 'no-referrer',
    connection: 'close',
    'content-security-policy': PAGE_CSP,
  });
  response.end(htmlPage(page));
}

function htmlPage({ heading, text }: PageForBrowser): string {
  return `<!doctype html>
<html lang="ru">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="color-scheme" content="light dark">
<title>${escapeHtml(heading)} — Orvanta</title>
<style>${PAGE_STYLE}</style>
</head>
<body>
<main>
<p class="brand"><svg viewBox="0 0 256 256" aria-hidden="true"><path fill-rule="evenodd" d="M8 8H248V248H8ZM50 150V180H206V150Z"/></svg>Orvanta</p>
<h1>${escapeHtml(heading)}</h1>
<p>${escapeHtml(text)}</p>
</main>
</body>
</html>
`;
}
