/** The elements that snapshots have told, for as long as they live. */
export interface SnapshotRefs {
  readonly refs: Map<string, WeakRef<Element>>;
  readonly refOf: WeakMap<Element, string>;
  readonly frameOf: WeakMap<Document, string>;
  counter: number;
  frameCounter: number;
}

const NAME = '__orvantaPageRefs';
const globals = globalThis as { [NAME]?: SnapshotRefs };

/** Each snapshot is a script of its own: what the last one has told stands with the page. `floor`: no lower numbers. */
export function openRefs(floor: number): SnapshotRefs {
  const registry = globals[NAME] ?? {
    refs: new Map(),
    refOf: new WeakMap(),
    frameOf: new WeakMap(),
    counter: 0,
    frameCounter: 0,
  };
  globals[NAME] = registry;
  registry.counter = Math.max(registry.counter, Math.floor(floor));
  for (const ref of registry.refs.keys()) if (!elementOfRef(registry, ref)) registry.refs.delete(ref);
  return registry;
}

/** Null: it is gone, or its frame shows another page. */
export function elementOfRef({ refs }: SnapshotRefs, ref: string): Element | null {
  const element = refs.get(ref)?.deref();
  return element?.isConnected && element.ownerDocument.defaultView ? element : null;
}

export function refFor(registry: SnapshotRefs, element: Element, framePrefix: string): string {
  const known = registry.refOf.get(element);
  if (known && elementOfRef(registry, known) === element) return known;
  registry.counter += 1;
  const ref = `${framePrefix}e${registry.counter}`;
  registry.refs.set(ref, new WeakRef(element));
  registry.refOf.set(element, ref);
  return ref;
}

export function frameIdFor(registry: SnapshotRefs, document: Document): string {
  const known = registry.frameOf.get(document);
  if (known) return known;
  registry.frameCounter += 1;
  const id = `f${registry.frameCounter}`;
  registry.frameOf.set(document, id);
  return id;
}
