import { randomBytes } from 'node:crypto';
import { strToU8, zipSync } from 'fflate';

/** A Word document of these paragraphs, as XML has them, and of a picture that large. */
export function docx(paragraphs: readonly string[], pictureBytes = 0): Uint8Array {
  const text = paragraphs.map((words) => `<w:p><w:r><w:t xml:space="preserve">${words}</w:t></w:r></w:p>`).join('');
  return zipSync({
    'word/document.xml': strToU8(`<w:document><w:body>${text}</w:body></w:document>`),
    ...(pictureBytes > 0 && { 'word/media/image1.png': randomBytes(pictureBytes) }),
  });
}
