import { X509Certificate } from 'node:crypto';
import type { Protocol } from 'devtools-protocol';
import type { ProtocolSession } from '../chromium/devtools-connection.ts';
import { withoutFragment } from '../chromium/page-navigation.ts';
import type { WebProxy } from './network/web-proxy.ts';
import { connectSafely } from './site-socket.ts';
import type { WebCertificate } from './web-pages.ts';

const PATIENCE_MS = 10_000;

interface CertificateNeeds {
  readonly session: ProtocolSession;
  readonly proxy: Pick<WebProxy, 'connect'>;
  /** The document that the main frame waits for. */
  readonly mainAddress: () => string | null;
  readonly shownAddress: () => string;
  readonly trusts: (certificate: WebCertificate) => boolean;
  /** The main frame stays where it was, and Chromium shows nothing. */
  readonly onRefused: (address: string, error: string) => void;
}

/** Asks about each certificate that Chromium doesn't trust, while the connection waits. */
export function judgeCertificates(needs: CertificateNeeds): void {
  const { session, proxy, mainAddress, shownAddress, trusts, onRefused } = needs;
  const isTrusted = async (address: URL, error: string, mainFrame: boolean) => {
    // The protocol tells of no fingerprint.
    const fingerprint = await fingerprintOf(address, proxy);
    return trusts({ host: address.hostname, fingerprint, error, mainFrame });
  };
  const judge = async ({ eventId, errorType, requestURL }: Protocol.Security.CertificateErrorEvent) => {
    const error = errorType.replace(/^net::/, '');
    const isMain = () => withoutFragment(requestURL) === withoutFragment(mainAddress() ?? '');
    const trusted = await isTrusted(new URL(requestURL), error, isMain()).catch(() => false);
    const action = trusted ? 'continue' : 'cancel';
    await session.send('Security.handleCertificateError', { eventId, action }).catch(() => {}); // The page has gone on.
    // A silent server can hold up the question until the frame is long elsewhere.
    if (!trusted && isMain()) onRefused(requestURL, error);
  };
  session.on('Security.certificateError', (error) => void judge(error));
  // Somebody on the way can show one certificate to this program and another one to Chromium.
  session.on('Security.visibleSecurityStateChanged', ({ visibleSecurityState: { certificateSecurityState: seen } }) => {
    const [certificate] = seen?.certificate ?? [];
    if (!certificate || !seen?.certificateNetworkError) return;
    const error = seen.certificateNetworkError.replace(/^net::/, '');
    const { fingerprint256: fingerprint } = new X509Certificate(Buffer.from(certificate, 'base64'));
    // A document that is just arriving is told of a moment before or after this.
    const addresses = [shownAddress(), mainAddress()].flatMap((address) => URL.parse(address ?? '') ?? []);
    const holdsFor = ({ hostname: host }: URL) => trusts({ host, fingerprint, error, mainFrame: false });
    const [address] = addresses;
    if (!address || addresses.some(holdsFor)) return;
    session.send('Page.navigate', { url: 'about:blank' }).catch(() => {}); // It has gone.
    onRefused(address.href, error);
  });
  void Promise.all([
    session.send('Security.enable'),
    session.send('Security.setOverrideCertificateErrors', { override: true }),
  ]).catch(() => {});
}

async function fingerprintOf(address: URL, proxy: Pick<WebProxy, 'connect'>): Promise<string> {
  const secure = await connectSafely(address, proxy, { rejectUnauthorized: false });
  try {
    return await new Promise<string>((resolve, reject) => {
      secure.setTimeout(PATIENCE_MS, () => reject(new Error('The server is silent')));
      secure.once('error', reject);
      secure.once('secureConnect', () => resolve(secure.getPeerCertificate().fingerprint256));
    });
  } finally {
    secure.destroy();
  }
}
