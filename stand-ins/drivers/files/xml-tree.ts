/** Text, comments and everything else between the tags: as it was written, so with its entities. */
export type XmlNode = XmlElement | string;

const ATTRIBUTE = /\s+([^\s=]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g;
const ENTITIES: Readonly<Record<string, string>> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" };
const ESCAPED: Readonly<Record<string, string>> = { '<': '&lt;', '>': '&gt;', '&': '&amp;', '"': '&quot;' };
/** Halves of characters and the codes that no XML may hold: a file with them opens nowhere. */
const UNWRITABLE = /(?![\t\n\r\u007f-\u009f])\p{Cc}|[\p{Cs}\uFFFE\uFFFF]/gu;

/** An element of somebody else's file: whatever isn't changed is written back letter by letter. */
export class XmlElement {
  parent: XmlElement | null = null;
  readonly name: string;
  readonly children: XmlNode[] = [];
  #attributes: string;
  #closesItself: boolean;

  /** @param attributes As they stand behind the name. */
  constructor(name: string, attributes = '', closesItself = true) {
    this.name = name;
    this.#attributes = attributes;
    this.#closesItself = closesItself;
  }

  get(attribute: string): string | null {
    // Most elements are asked for what they don't have.
    if (!this.#attributes.includes(attribute)) return null;
    for (const [, name, double, single] of this.#attributes.matchAll(ATTRIBUTE)) {
      if (name === attribute) return unescapeXml(double ?? single ?? '');
    }
    return null;
  }

  /** Null takes it away. */
  set(attribute: string, value: string | number | null): this {
    const written = value === null ? '' : ` ${attribute}="${escapeXml(String(value))}"`;
    if (this.get(attribute) === null) this.#attributes = this.#attributes.trimEnd() + written;
    else {
      this.#attributes = this.#attributes.replace(ATTRIBUTE, (old, name) => (name === attribute ? written : old));
    }
    return this;
  }

  get elements(): XmlElement[] {
    return this.children.filter((child) => child instanceof XmlElement);
  }

  /** The first child of this name. */
  child(name: string): XmlElement | null {
    for (const child of this.children) if (child instanceof XmlElement && child.name === name) return child;
    return null;
  }

  /** Everything of these names below it, in the document's order. */
  *descendants(...names: string[]): Generator<XmlElement> {
    for (const child of this.children) {
      if (!(child instanceof XmlElement)) continue;
      if (names.includes(child.name)) yield child;
      yield* child.descendants(...names);
    }
  }

  get text(): string {
    return this.children.map((child) => (child instanceof XmlElement ? child.text : textOf(child))).join('');
  }

  /** The place among its parent's children. */
  get index(): number {
    return this.parent?.children.indexOf(this) ?? -1;
  }

  /** The element beside it; text between the two doesn't count. */
  sibling(step: 1 | -1): XmlElement | null {
    const siblings = this.parent?.elements ?? [];
    return siblings[siblings.indexOf(this) + step] ?? null;
  }

  prepend(...nodes: XmlNode[]): this {
    return this.#insert(() => 0, nodes);
  }

  append(...nodes: XmlNode[]): this {
    return this.#insert(() => this.children.length, nodes);
  }

  before(...nodes: XmlNode[]): void {
    if (this.parent) this.parent.#insert(() => this.index, nodes);
  }

  after(...nodes: XmlNode[]): void {
    if (this.parent) this.parent.#insert(() => this.index + 1, nodes);
  }

  /** Elements that stand elsewhere leave their place first, which may move this one. */
  #insert(place: () => number, nodes: readonly XmlNode[]): this {
    for (const node of nodes) if (node instanceof XmlElement) node.remove();
    this.children.splice(place(), 0, ...nodes);
    for (const node of nodes) if (node instanceof XmlElement) node.parent = this;
    return this;
  }

  /** Puts a child where the format wants it: behind all that the order names before it. */
  appendInOrder(child: XmlElement, order: readonly string[]): XmlElement {
    const rank = order.indexOf(child.name);
    const next = this.elements.find(({ name }) => order.indexOf(name) > rank);
    if (next) next.before(child);
    else this.append(child);
    return child;
  }

  remove(): void {
    if (this.parent) this.parent.children.splice(this.index, 1);
    this.parent = null;
  }

  /** Its children take its place. */
  unwrap(): void {
    this.before(...this.children.slice());
    this.remove();
  }

  /** The same attributes and children under another name. */
  renamed(name: string): XmlElement {
    return new XmlElement(name, this.#attributes, this.#closesItself).append(...this.children.map(copyOf));
  }

  clone(): XmlElement {
    return this.renamed(this.name);
  }

  toString(): string {
    const head = `<${this.name}${this.#attributes}`;
    if (this.children.length === 0 && this.#closesItself) return `${head}/>`;
    return `${head}>${this.children.join('')}</${this.name}>`;
  }
}

/** A whole file: the declaration and whatever else stands around the root. */
export interface XmlFile {
  readonly root: XmlElement;
  toString(): string;
}

const TOKEN =
  /<!--[\s\S]*?-->|<\?[\s\S]*?\?>|<!\[CDATA\[[\s\S]*?\]\]>|<\/([^\s<>]+)\s*>|<([^\s<>/!?]+)((?:\s+[^\s=<>/]+\s*=\s*(?:"[^"<]*"|'[^'<]*'))*\s*)(\/?)>|[^<]+/y;

/** Rejects what is no XML, and files that define entities of their own: no Office file does. */
export function parseXml(source: string): XmlFile {
  const file = new XmlElement('');
  let open = file;
  TOKEN.lastIndex = 0;
  while (TOKEN.lastIndex < source.length) {
    const match = TOKEN.exec(source);
    if (!match) throw new Error('it is no well-formed XML');
    const [token, closed, opened, attributes, closesItself] = match;
    if (opened !== undefined) {
      const element = new XmlElement(opened, attributes, closesItself === '/');
      element.parent = open;
      open.children.push(element);
      if (closesItself !== '/') open = element;
    } else if (closed !== undefined) {
      if (closed !== open.name || !open.parent) throw new Error(`its XML closes ${closed} where it isn't open`);
      open = open.parent;
    } else open.children.push(token);
  }
  const [root] = file.elements;
  if (open !== file || !root || file.elements.length > 1) throw new Error('its XML is cut off');
  return { root, toString: () => file.children.join('') };
}

/** A new element from its markup. */
export function xml(markup: string): XmlElement {
  const { root } = parseXml(markup);
  root.remove();
  return root;
}

export function escapeXml(text: string): string {
  return text.replace(UNWRITABLE, '\uFFFD').replace(/[<>&"]/g, (character) => ESCAPED[character] ?? '');
}

export function unescapeXml(text: string): string {
  if (!text.includes('&')) return text;
  return text.replace(/&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi, (entity, hexadecimal, decimal, name) => {
    if (name) return ENTITIES[name] ?? entity;
    const code = hexadecimal ? Number.parseInt(hexadecimal, 16) : Number(decimal);
    return code <= 0x10ffff ? String.fromCodePoint(code) : entity;
  });
}

const copyOf = (node: XmlNode): XmlNode => (node instanceof XmlElement ? node.clone() : node);

function textOf(written: string): string {
  if (!written.startsWith('<')) return unescapeXml(written);
  return written.startsWith('<![CDATA[') ? written.slice(9, -3) : '';
}
