/*
 * Gives the certificate and key kept in a folder, and makes and stores a new pair when either
 * can't be read.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { createLocalCertificate } from '../../local-certificate.ts';
import type { Certificate } from '../../local-server.ts';
import { replaceFile } from '../../replace-file.ts';

const CERTIFICATE_FILE = 'certificate.pem';
const CERTIFICATE_KEY_FILE = 'certificate-key.pem';

export function keptCertificate(folder: string): Certificate {
  const [certFile, keyFile] = [join(folder, CERTIFICATE_FILE), join(folder, CERTIFICATE_KEY_FILE)];
  try {
    return { cert: readFileSync(certFile, 'utf8'), key: readFileSync(keyFile, 'utf8') };
  } catch {
    const made = createLocalCertificate();
    // The key goes first: in a new folder, a lone key still counts as no pair at the next call.
    replaceFile(keyFile, made.key);
    replaceFile(certFile, made.cert);
    return made;
  }
}
