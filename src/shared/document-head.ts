const HEAD = /^<document id="([0-9a-f]{12})" name="([^"\n]*)"(?: files="([^"\n]*)")?>/;

/** The line before the text of an attached document. */
export interface DocumentHead {
  readonly id: string;
  readonly name: string;
  /** Names the files on the server that the text was made of. */
  readonly files: readonly string[];
  readonly length: number;
}

export function readDocumentHead(text: string): DocumentHead | null {
  const [head, id = '', name = '', files = ''] = HEAD.exec(text) ?? [];
  if (head === undefined) return null;
  return { id, name: unescaped(name), files: files.split(' ').filter((file) => file !== ''), length: head.length };
}

const unescaped = (text: string) =>
  text.replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&quot;', '"').replaceAll('&amp;', '&');
