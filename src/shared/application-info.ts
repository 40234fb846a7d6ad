import type { HandshakeVerdict } from './session-state.ts';

/** What "О программе" tells. */
export interface ApplicationInfo {
  readonly appVersion: string;
  readonly engineVersion: string;
  /** A sentence for the person when the application and the server speak different contracts. */
  readonly contractNotice: string | null;
  readonly contractVerdict: HandshakeVerdict | null;
}
