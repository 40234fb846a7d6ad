import { posix } from 'node:path';
import { withBareElements } from './bare-elements.ts';
import { openPackage, packageBytes, setPart } from './office-package.ts';
import { parseXml, type XmlElement, type XmlFile, xml } from './xml-tree.ts';

const CONTENT_TYPES = '[Content_Types].xml';
const RELATION_TYPES = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/';
const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';

interface Relation {
  readonly id: string;
  /** The end of the type's address, such as "slideLayout". */
  readonly type: string;
  /** The name of the part; null when it leads out of the file. */
  readonly part: string | null;
}

/** An Office file taken apart: its parts, and how they name each other. Whatever isn't changed keeps its bytes. */
export interface PackageParts {
  /** The root of a part, which may be changed. Throws when it isn't there or can't be read. */
  xml(name: string): XmlElement;
  bytes(name: string): Promise<Buffer | null>;
  relations(name: string): readonly Relation[];
  /** The first part that the named one has this relation to. */
  related(name: string, type: string): string | null;
  /** Answers with the relation's id: "rId1" for a new part's first. */
  relate(name: string, type: string, part: string): string;
  unrelate(name: string, id: string): void;
  /** Adds a part under the next free number: "ppt/slides/slide" and ".xml" give "ppt/slides/slide5.xml". */
  add(stem: string, extension: string, contentType: string, contents: string | Uint8Array): string;
  /** Removes a part that nothing refers to any more, and with it whatever only it referred to. */
  removeUnused(name: string): void;
  toBytes(): Promise<Buffer>;
}

const PACKAGE_RELATIONS = '_rels/.rels';

/** Opens a file whose main part can have any name; answers with that, too. */
export async function openMainPart(contents: Buffer) {
  const parts = await openParts(contents, PACKAGE_RELATIONS);
  const relations = parts.xml(PACKAGE_RELATIONS).elements;
  const target = relations.find((relation) => relation.get('Type')?.endsWith('/officeDocument'))?.get('Target');
  return { parts, main: target?.replace(/^\//, '') ?? '' };
}

export async function openParts(contents: Buffer, mainPart: string): Promise<PackageParts> {
  const zip = await openPackage(contents, mainPart);
  const texts = new Map<string, string>();
  const parsed = new Map<string, XmlFile>();
  const damaged = (name: string, cause?: unknown) =>
    new Error(`The file is damaged: ${name} can't be read.`, { cause });

  const decoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true });
  for (const entry of zip.filter((name) => /\.(?:xml|rels)$/i.test(name))) {
    try {
      texts.set(entry.name, decoder.decode(await entry.async('uint8array')));
    } catch {
      // Other programs keep parts of their own there, in any encoding: those are never read.
    }
  }

  function file(name: string): XmlFile {
    const known = parsed.get(name);
    if (known) return known;
    try {
      const text = withBareElements(texts.get(name) ?? '');
      const read = parseXml(text);
      // What is written anew is told by this.
      texts.set(name, text);
      parsed.set(name, read);
      return read;
    } catch (error) {
      throw damaged(name, error);
    }
  }

  const relationsFile = (name: string) => `${posix.dirname(name)}/_rels/${posix.basename(name)}.rels`;
  const relationElements = (name: string): readonly XmlElement[] =>
    texts.has(relationsFile(name)) ? file(relationsFile(name)).root.elements : [];
  const relations = (name: string): readonly Relation[] =>
    relationElements(name).map((element) => ({
      id: element.get('Id') ?? '',
      type: posix.basename(element.get('Type') ?? ''),
      part:
        element.get('TargetMode') === 'External'
          ? null
          : posix.resolve('/', posix.dirname(name), element.get('Target') ?? '').slice(1),
    }));

  function put(name: string, text: string): void {
    texts.set(name, text);
    parsed.delete(name);
    setPart(zip, name, text);
  }

  const types = () => file(CONTENT_TYPES).root;
  const ownerOf = (relationsName: string) => relationsName.replace(/_rels\/([^/]+)\.rels$/, '$1');
  const isUsed = (name: string) =>
    [...texts.keys()].some(
      (other) =>
        other.endsWith('.rels') &&
        other !== relationsFile(name) &&
        relations(ownerOf(other)).some(({ part }) => part === name),
    );

  function removeUnused(name: string): void {
    if (!zip.file(name) || isUsed(name)) return;
    const uses = relations(name);
    for (const gone of [name, relationsFile(name)]) {
      zip.remove(gone);
      texts.delete(gone);
      parsed.delete(gone);
      for (const type of types().elements) if (type.get('PartName') === `/${gone}`) type.remove();
    }
    for (const { part } of uses) if (part !== null) removeUnused(part);
  }

  return {
    xml: (name) => file(name).root,
    bytes: async (name) => (await zip.file(name)?.async('nodebuffer')) ?? null,
    relations,
    related: (name, type) => relations(name).find((relation) => relation.type === type)?.part ?? null,
    relate(name, type, part) {
      const own = relationsFile(name);
      if (!texts.has(own)) {
        put(
          own,
          `${DECLARATION}<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"></Relationships>`,
        );
      }
      const taken = new Set(relations(name).map(({ id }) => id));
      let number = taken.size + 1;
      while (taken.has(`rId${number}`)) number += 1;
      const id = `rId${number}`;
      const target = posix.relative(posix.dirname(name), part);
      file(own).root.append(
        xml('<Relationship/>').set('Id', id).set('Type', `${RELATION_TYPES}${type}`).set('Target', target),
      );
      return id;
    },
    unrelate(name, id) {
      relationElements(name)
        .find((element) => element.get('Id') === id)
        ?.remove();
    },
    add(stem, extension, contentType, written) {
      let number = 1;
      while (zip.file(`${stem}${number}${extension}`)) number += 1;
      const name = `${stem}${number}${extension}`;
      if (typeof written === 'string') put(name, DECLARATION + written);
      else setPart(zip, name, written);
      types().append(xml('<Override/>').set('PartName', `/${name}`).set('ContentType', contentType));
      return name;
    },
    removeUnused,
    toBytes() {
      for (const [name, read] of parsed) {
        const now = read.toString();
        if (now === texts.get(name)) continue;
        texts.set(name, now);
        setPart(zip, name, now);
      }
      return packageBytes(zip);
    },
  };
}
