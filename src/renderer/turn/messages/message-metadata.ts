import type { MessageCustom, MessageRecord } from '../../thread-runtime/thread-message.ts';

type Known = { readonly [Key in keyof MessageCustom]: MessageCustom[Key] | null };

/** Without what isn't known, and left out when that is everything. */
export function metadataOf(known: Known): Pick<MessageRecord, 'metadata'> {
  const entries = Object.entries(known).filter(([, value]) => value !== null);
  return entries.length > 0 ? { metadata: { custom: Object.fromEntries(entries) } } : {};
}
