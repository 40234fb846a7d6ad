/*
 * Builds a self-signed certificate and its new private key by writing the DER structure by hand.
 * The nested der calls work from the inside out, since each element states the length of what it
 * holds. The finished content is signed, wrapped together with the signature and turned into PEM
 * text.
 */
import { generateKeyPairSync, randomBytes, sign } from 'node:crypto';
import type { Certificate } from './local-server.ts';

const DAY_MS = 24 * 60 * 60 * 1000;
const VALID_DAYS = 3650;

/** Tags of the encoding that certificates are written in. */
const DER = { boolean: 1, integer: 2, bits: 3, octets: 4, oid: 6, utf8: 12, sequence: 0x30, set: 0x31, time: 23 };

const COMMON_NAME = [0x55, 4, 3];
const BASIC_CONSTRAINTS = [0x55, 0x1d, 19];
const ALTERNATIVE_NAMES = [0x55, 0x1d, 17];
const ECDSA_WITH_SHA256 = [0x2a, 0x86, 0x48, 0xce, 0x3d, 4, 3, 2];

/** A certificate of an address of this computer, which holds for whoever is told to trust it and for nobody else. */
export function createLocalCertificate(ipv4 = '127.0.0.1'): Certificate {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const algorithm = der(DER.sequence, der(DER.oid, ECDSA_WITH_SHA256));
  // Written below after a byte of 1, which keeps the number positive whatever the random bytes
  // are.
  const serial = randomBytes(8);
  // Whoever trusts several of them finds each by its name.
  const commonName = der(DER.utf8, Buffer.from(`Orvanta practice server ${serial.toString('hex')}`));
  const name = der(DER.sequence, der(DER.set, der(DER.sequence, der(DER.oid, COMMON_NAME), commonName)));
  const extension = (id: number[], value: Buffer) => der(DER.sequence, der(DER.oid, id), der(DER.octets, value));
  // The order of the fields is fixed by the format. The name stands twice, as issuer and as
  // subject, because the certificate signs itself.
  const content = der(
    DER.sequence,
    der(0xa0, der(DER.integer, [2])),
    der(DER.integer, [1, ...serial]),
    algorithm,
    name,
    der(DER.sequence, time(Date.now() - DAY_MS), time(Date.now() + VALID_DAYS * DAY_MS)),
    name,
    publicKey.export({ type: 'spki', format: 'der' }),
    der(
      0xa3,
      der(
        DER.sequence,
        extension(BASIC_CONSTRAINTS, der(DER.sequence, der(DER.boolean, [0xff]))),
        extension(
          ALTERNATIVE_NAMES,
          der(DER.sequence, der(0x82, Buffer.from('localhost')), der(0x87, ipv4.split('.').map(Number))),
        ),
      ),
    ),
  );
  // The leading 0 says that no bits of the last byte are unused. The signature covers exactly
  // these content bytes, so they must go into the certificate unchanged.
  const signature = der(DER.bits, [0], sign('sha256', content, privateKey));
  return {
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    cert: pem(der(DER.sequence, content, algorithm, signature)),
  };
}

/**
 * Lengths below 128 take one byte: 100 is [100], 200 is [0x81, 200] and 600 is [0x82, 2, 88]. Two
 * length bytes reach up to 65,535.
 */
function der(tag: number, ...parts: (Uint8Array | number[])[]): Buffer {
  const content = Buffer.concat(parts.map((part) => Uint8Array.from(part)));
  const { length } = content;
  const size = length < 0x80 ? [length] : length < 0x100 ? [0x81, length] : [0x82, length >> 8, length & 0xff];
  return Buffer.concat([Uint8Array.from([tag, ...size]), content]);
}

/** As YYMMDDhhmmssZ. */
const time = (ms: number) =>
  der(DER.time, Buffer.from(`${new Date(ms).toISOString().replace(/\D/g, '').slice(2, 14)}Z`));

const pem = (bytes: Buffer) => {
  const lines = bytes.toString('base64').match(/.{1,64}/g) ?? [];
  return ['-----BEGIN CERTIFICATE-----', ...lines, '-----END CERTIFICATE-----', ''].join('\n');
};
