import { createHash } from 'node:crypto';
import type { Reply } from '../local-server.ts';

/**
 * Colours are variables, so the dark scheme replaces their values and leaves the other rules
 * alone.
 */
const PAGE_STYLE = `
:root {
  color-scheme: light dark;
  --background: #f6f3ee; --card: #fffdfa; --border: #e4ded5; --field-border: #8f8578;
  --foreground: #26211c; --muted: #6b6258; --wrong: #b3261e;
  --primary: #cd3817; --primary-hover: #b53013; --on-primary: #ffffff;
}
@media (prefers-color-scheme: dark) {
  :root {
    --background: #141210; --card: #1c1916; --border: #2e2a26; --field-border: #7d7368;
    --foreground: #ebe6df; --muted: #a79e93; --wrong: #ff8b7b;
    --primary: #ff6a3d; --primary-hover: #ff8159; --on-primary: #1a0d07;
  }
}
* { box-sizing: border-box; margin: 0; font: inherit; color: inherit; }
body {
  min-height: 100vh; display: grid; place-items: center; padding: 2rem;
  background: var(--background); color: var(--foreground);
  font: 1rem/1.5 Onest, system-ui, sans-serif;
}
main {
  width: 100%; max-width: 26rem; padding: 2.5rem;
  background: var(--card); border: 1px solid var(--border); border-radius: 1rem;
}
.brand { display: flex; align-items: center; gap: 0.5rem; font-weight: 600; }
svg { width: 1.25rem; height: 1.25rem; fill: var(--primary); }
h1 { margin-top: 2rem; font-size: 1.5rem; line-height: 1.25; font-weight: 600; text-wrap: balance; }
h1 + p { margin-top: 0.5rem; color: var(--muted); text-wrap: pretty; }
form { margin-top: 1.75rem; display: grid; gap: 1rem; }
label { display: grid; gap: 0.375rem; font-size: 0.875rem; font-weight: 500; }
input {
  height: 2.75rem; padding: 0 0.875rem; font-size: 1rem; font-weight: 400;
  background: var(--background); border: 1px solid var(--field-border); border-radius: 0.625rem;
}
button {
  height: 2.75rem; margin-top: 0.25rem; border: 0; border-radius: 0.625rem; cursor: pointer;
  background: var(--primary); color: var(--on-primary); font-weight: 600;
}
button:hover { background: var(--primary-hover); }
button.quiet { margin-top: -0.25rem; background: none; border: 1px solid var(--field-border); color: var(--foreground); }
button.quiet:hover { background: var(--background); }
:focus-visible { outline: 2px solid var(--primary); outline-offset: 2px; }
input:focus-visible { outline-offset: -1px; }
[role="alert"] { min-height: 1.5rem; margin-bottom: -1.25rem; color: var(--wrong); text-align: center; text-wrap: balance; }
@media (max-width: 30rem) {
  body { padding: 1rem; }
  main { padding: 1.5rem; }
  h1 { margin-top: 1.25rem; }
}
`;
/**
 * The policy admits the inline style by this hash. It must cover exactly what stands between the
 * style tags: a single space added there, and the browser drops the style.
 */
const STYLE_DIGEST = createHash('sha256').update(PAGE_STYLE).digest('base64');

/** A page that a stand-in shows in people's browsers. It loads nothing, and its forms may lead only where `formTargets` says. */
export function htmlReply(status: number, formTargets: string, heading: string, content: string): Reply {
  // form-action, frame-ancestors and base-uri don't fall back to default-src, so each has to be
  // named. formTargets goes in as it is and must be a source list in the policy's own syntax, its
  // entries parted by spaces.
  const policy = [
    "default-src 'none'",
    `style-src 'sha256-${STYLE_DIGEST}'`,
    `form-action ${formTargets}`,
    "frame-ancestors 'none'",
    "base-uri 'none'",
  ];
  // The heading serves twice, as the title and as h1, while the content follows it inside main.
  return {
    status,
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'cache-control': 'no-store',
      'content-security-policy': policy.join('; '),
      // The form's own Origin is what tells it from another site's.
      'referrer-policy': 'same-origin',
    },
    raw: `<!doctype html>
<html lang="ru">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${heading}</title>
<style>${PAGE_STYLE}</style>
</head>
<body>
<main>
<p class="brand"><svg viewBox="0 0 256 256" aria-hidden="true"><path fill-rule="evenodd" d="M8 8H248V248H8ZM50 150V180H206V150Z"/></svg>Orvanta</p>
<h1>${heading}</h1>
${content}
</main>
</body>
</html>
`,
  };
}

/**
 * Makes text fit for element content and for quoted attributes. One pass replaces each sign by its
 * character code, so an ampersand it has written isn't escaped again: a<b&c becomes a&#60;b&#38;c.
 */
export const escaped = (text: string) => text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`);
