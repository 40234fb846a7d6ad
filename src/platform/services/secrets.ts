/** Encrypts small texts with a key that only the system's keyring holds. */
export interface SecretStore {
  /** Asked anew at each use: a keyring can be locked or come later. */
  available(): boolean;
  /** Throws when the store isn't available. */
  encrypt(text: string): Uint8Array;
  /** Throws when the store isn't available or the bytes aren't from this installation. */
  decrypt(bytes: Uint8Array): string;
}
