import JSZip from 'jszip';

/** How Office files with a password begin: an older kind of container. */
const LOCKED_FILE = Buffer.from('d0cf11e0a1b11ae1', 'hex');

/**
 * Opens the container of an Office file. Rejects with words for the person when it is none.
 * @param mainPart An entry that every file of the kind has, such as "word/document.xml".
 */
export async function openPackage(contents: Buffer, mainPart: string): Promise<JSZip> {
  if (contents.length === 0) throw new Error('The file is empty.');
  if (contents.subarray(0, LOCKED_FILE.length).equals(LOCKED_FILE)) {
    throw new Error('The file is protected with a password, or of an older format.');
  }
  const zip = await JSZip.loadAsync(contents).catch(() => {
    throw new Error('The file is damaged.');
  });
  if (!zip.file(mainPart)) throw new Error(`The file is damaged or of another kind: it has no ${mainPart}.`);
  return zip;
}

/** Entries that nobody has set keep their bytes. */
export function packageBytes(zip: JSZip): Promise<Buffer> {
  return zip.generateAsync({ type: 'nodebuffer', compression: 'DEFLATE' });
}

export function setPart(zip: JSZip, name: string, contents: string | Uint8Array): void {
  zip.file(name, contents, { createFolders: false });
}
