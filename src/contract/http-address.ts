import type { z } from 'zod';

/** Adds what keeps a text from being the address of a web service; `subject` is what the messages call it. */
export function checkHttpAddress(text: string, subject: string, issues: z.RefinementCtx): void {
  const url = readAddress(text);
  if (url === null || (url.protocol !== 'https:' && url.protocol !== 'http:')) {
    issues.addIssue({ code: 'custom', message: `${subject} must be an absolute http(s) address` });
  }
  if (url !== null && (url.username !== '' || url.password !== '')) {
    issues.addIssue({ code: 'custom', message: `${subject} must carry no credentials` });
  }
}

function readAddress(text: string): URL | null {
  try {
    return new URL(text);
  } catch {
    return null;
  }
}
