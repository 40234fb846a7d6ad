/** What the interface knows of the sign-in; the session token itself never leaves the main process. */
export interface SessionState {
  readonly authenticated: boolean;
  /** Told once, when the server ends the person's session. */
  readonly hasExpired?: true;
  /** The sign-in outlives the program. */
  readonly persistenceEnabled: boolean;
  /** Empty until the person has chosen a server. */
  readonly serverOrigin: string;
  /** The address is fixed by the environment and can't be changed in the window. */
  readonly serverAddressLocked: boolean;
}

export interface Credentials {
  readonly email: string;
  readonly password: string;
}

/** Why the server's certificate isn't accepted; the last two are its dates and its address. */
export type CertificateFault = 'untrusted' | 'out_of_date' | 'other_address';

export type SignInFailure =
  | 'server_unreachable'
  | 'certificate_refused'
  | 'invalid_credentials'
  | 'rate_limited'
  | 'login_failed'
  | 'sign_in_refused'
  /** Sign-in through the system's browser alone ends with these. */
  | 'timed_out'
  | 'cancelled'
  | 'browser_failed';

export type SignInResult = { readonly ok: true } | { readonly ok: false; readonly code: SignInFailure };

export interface SignOutResult {
  readonly state: SessionState;
  /** The server confirmed that the session has ended, or there was none. */
  readonly revoked: boolean;
}

export type HandshakeVerdict = 'match' | 'box_older' | 'box_newer' | 'missing' | 'unreadable';

export type ServerCheck =
  | { readonly reachable: false; readonly certificate?: CertificateFault | undefined }
  | { readonly reachable: true; readonly verdict: HandshakeVerdict; readonly notice: string | null };

/** How the server lets people in; "unknown" when it could not be asked. */
export type SignInScreen = 'password' | 'yandex' | 'unknown';

export type ServerSwitch =
  { readonly ok: true; readonly switched: boolean } | { readonly ok: false; readonly message: string };
