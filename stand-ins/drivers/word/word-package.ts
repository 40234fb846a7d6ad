import { openMainPart, type PackageParts } from '../files/package-parts.ts';
import { type XmlElement, xml } from '../files/xml-tree.ts';

const CONTENT_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml';

/** The parts beside the text that the driver knows; each is named by its relation to the text. */
type RelatedPart = 'comments' | 'styles' | 'numbering' | 'settings';

/** A .docx, taken apart. */
export interface WordPackage {
  readonly parts: PackageParts;
  /** The name of the part with the text. */
  readonly main: string;
  readonly root: XmlElement;
  related(part: RelatedPart): XmlElement | null;
  /** Makes the part where the file has none. */
  ensure(part: RelatedPart): XmlElement;
}

export async function openWordPackage(contents: Buffer): Promise<WordPackage> {
  const { parts, main } = await openMainPart(contents);
  const root = main ? parts.xml(main) : null;
  if (root?.name !== 'w:document' || !root.child('w:body')) throw new Error('The file is no Word document.');

  const related = (part: RelatedPart) => {
    const name = parts.related(main, part);
    return name === null ? null : parts.xml(name);
  };
  return {
    parts,
    main,
    root,
    related,
    ensure(part) {
      const known = related(part);
      if (known) return known;
      const empty = xml(`<w:${part}/>`).set('xmlns:w', root.get('xmlns:w') ?? '');
      const name = parts.add(`word/${part}`, '.xml', `${CONTENT_TYPE}.${part}+xml`, String(empty));
      parts.relate(main, part, name);
      return parts.xml(name);
    },
  };
}
