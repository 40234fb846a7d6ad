/** The body of an answer; null, and no more of it read, as soon as it is known to be longer than the limit. */
export async function bytesWithin(limit: number, { headers, body }: Response): Promise<Uint8Array | null> {
  if (Number(headers.get('content-length')) > limit) {
    await body?.cancel();
    return null;
  }
  const pieces: Uint8Array[] = [];
  let length = 0;
  // Leaving the loop gives up what is still to come.
  for await (const piece of body ?? []) {
    length += piece.length;
    if (length > limit) return null;
    pieces.push(piece);
  }
  return Buffer.concat(pieces, length);
}
