/** Hands things to the system's own programs. Failures are told by a rejected promise. */
export interface Opener {
  openAddress(address: string): Promise<void>;
  openFile(path: string): Promise<void>;
  showInFolder(path: string): Promise<void>;
}
