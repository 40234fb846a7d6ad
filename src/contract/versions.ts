/** First path segment of every versioned route of the organisation's server. */
export const WIRE_VERSION = 'v1';

/** What this application speaks; the server reports its own number in the handshake. */
export const CONTRACT_VERSION = 9;
