interface ValuePlaceholders {
  /** Of the values that stand in the text. */
  readonly ids: readonly string[];
  /** What the reader would see with its braces. */
  readonly unreadable: readonly string[];
}

/** Finds each `{{id}}`, in whose place a value is shown. */
export function valuePlaceholders(text: string): ValuePlaceholders {
  const ids: string[] = [];
  const unreadable: string[] = [];
  const rest = text.replaceAll(/\{\{([^{}]*)\}\}/g, (placeholder, inner: string) => {
    const id = inner.trim();
    if (/^\S+$/.test(id)) ids.push(id);
    else unreadable.push(placeholder);
    return ' ';
  });
  if (/\{\{|\}\}/.test(rest)) unreadable.push('unpaired {{ or }}');
  return { ids, unreadable };
}
