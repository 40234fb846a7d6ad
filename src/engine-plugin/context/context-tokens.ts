const BYTES_PER_TOKEN = 4;

/** An estimate: the real count would cost a request more time than it is worth. */
export const contextTokens = (text = ''): number => tokensOfBytes(Buffer.byteLength(text));

export const tokensOfBytes = (bytes: number): number => Math.ceil(bytes / BYTES_PER_TOKEN);
