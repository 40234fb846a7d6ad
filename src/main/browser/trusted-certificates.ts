/** Certificates that the person accepted although nobody vouches for them, by host; forgotten with the program. */
export class TrustedCertificates {
  readonly #fingerprints = new Map<string, Set<string>>();

  trust(host: string, fingerprint: string): void {
    const known = this.#fingerprints.get(host) ?? new Set();
    this.#fingerprints.set(host, known.add(fingerprint));
  }

  trusts(host: string, fingerprint: string): boolean {
    return this.#fingerprints.get(host)?.has(fingerprint) ?? false;
  }

  /** Whether the page came from a host that nobody else vouches for. */
  covers(address: string): boolean {
    if (!address.startsWith('https:') || !URL.canParse(address)) return false;
    return this.#fingerprints.has(new URL(address).hostname);
  }
}
