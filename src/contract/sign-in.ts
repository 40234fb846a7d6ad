/*
 * Sets out the paths, loopback address and schemas for signing in to the desktop application
 * through the browser. The start query carries a port and a state, the callback a code and a
 * state, and the exchange turns such a pair into a token. All three share one state schema.
 */
import { z } from 'zod';

export const SIGN_IN_METHODS_PATH = '/api/sign-in-methods';
/** The server's own sign-in page, opened in the system browser. */
export const SITE_SIGN_IN_PATH = '/login';
export const DESKTOP_SIGN_IN_EXCHANGE_PATH = '/api/desktop-sign-in/exchange';

/** Where the application waits for the browser to come back. */
export const DESKTOP_LOOPBACK_HOST = '127.0.0.1';
export const DESKTOP_LOOPBACK_CALLBACK_PATH = '/callback';

export const signInMethodSchema = z.enum(['password', 'yandex']);
export type SignInMethod = z.infer<typeof signInMethodSchema>;

export const signInMethodsResponseSchema = z.object({ methods: z.array(signInMethodSchema).min(1) });

/**
 * The digits are checked before Number runs, as it would also accept spaces and exponents. The
 * range comes last, on the number: '8080' gives 8080.
 */
export const desktopSignInPortSchema = z
  .string()
  .regex(/^[1-9]\d{3,4}$/)
  .transform(Number)
  .pipe(z.int().min(1024).max(65_535));

/**
 * These characters go into a query unchanged, without percent-encoding.
 */
export const desktopSignInStateSchema = z.string().regex(/^[\w-]{16,128}$/);

/** The query with which the application opens the site's sign-in page. */
export const desktopSignInStartSchema = z.object({
  port: desktopSignInPortSchema,
  state: desktopSignInStateSchema,
});

export const desktopLoopbackCallbackQuerySchema = z.object({
  code: z.string().min(1),
  state: desktopSignInStateSchema,
});

export const desktopSignInExchangeRequestSchema = z.object({
  code: z.string().min(1).max(128),
  state: desktopSignInStateSchema,
});
export type DesktopSignInExchangeRequest = z.infer<typeof desktopSignInExchangeRequestSchema>;

export const desktopSignInExchangeResponseSchema = z.object({ token: z.string().min(1) });

export const desktopSignInErrorSchema = z.object({
  error: z.enum(['invalid_request', 'invalid_code', 'sign_in_refused']),
});
export type DesktopSignInError = z.infer<typeof desktopSignInErrorSchema>;
