/** Reads each record only once: records are replaced, never changed. */
export function readOnce<Source extends object, Reading>(
  read: (source: Source) => Reading,
): (source: Source) => Reading {
  const readings = new WeakMap<Source, { readonly reading: Reading }>();
  return (source) => {
    const known = readings.get(source);
    if (known) return known.reading;
    const reading = read(source);
    readings.set(source, { reading });
    return reading;
  };
}

/** Whether both lists hold the very same records. */
export const sameItems = (items: readonly unknown[], others: readonly unknown[]) =>
  items.length === others.length && items.every((item, index) => item === others[index]);
