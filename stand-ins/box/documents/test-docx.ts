import { randomBytes } from 'node:crypto';
import { strToU8, zipSync } from 'fflate';

const WORD = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
const RELATION = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const TYPES = 'application/vnd.openxmlformats-officedocument.wordprocessingml';

type PartName = 'styles' | 'numbering' | 'footnotes';

const relations = (targets: readonly (readonly [type: string, target: string])[]) =>
  `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${targets
    .map(
      ([type, target], index) => `<Relationship Id="rId${index + 1}" Type="${RELATION}/${type}" Target="${target}"/>`,
    )
    .join('')}</Relationships>`;

/** A Word document of this markup. */
export function docxOf(body: string, parts: Partial<Record<PartName, string>> = {}, pictureBytes = 0): Uint8Array {
  const written = Object.entries({ document: `<w:body>${body}</w:body>`, ...parts });
  const types = written.map(
    ([name]) =>
      `<Override PartName="/word/${name}.xml" ContentType="${TYPES}.${name === 'document' ? 'document.main' : name}+xml"/>`,
  );
  const files = {
    '[Content_Types].xml': `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="png" ContentType="image/png"/>${types.join('')}</Types>`,
    '_rels/.rels': relations([['officeDocument', 'word/document.xml']]),
    'word/_rels/document.xml.rels': relations(Object.keys(parts).map((name) => [name, `${name}.xml`])),
    ...Object.fromEntries(
      written.map(([name, markup]) => [`word/${name}.xml`, `<w:${name} xmlns:w="${WORD}">${markup}</w:${name}>`]),
    ),
  };
  return zipSync({
    ...Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])),
    ...(pictureBytes > 0 && { 'word/media/image1.png': randomBytes(pictureBytes) }),
  });
}

/** A Word document of these paragraphs, as XML has them, and of a picture that large. */
export const docx = (paragraphs: readonly string[], pictureBytes = 0): Uint8Array =>
  docxOf(paragraphs.map((words) => wordParagraph(words)).join(''), {}, pictureBytes);

export const wordParagraph = (words: string, properties = '') =>
  `<w:p><w:pPr>${properties}</w:pPr><w:r><w:t xml:space="preserve">${words}</w:t></w:r></w:p>`;
