/*
 * Checks the sources that a model gives for a dashboard against the trail of the chat. Each link
 * is looked up by the key of its page and either takes the address that was seen or is dropped
 * with a note. Each quote is looked up in the person's messages, and the message found is named in
 * the source. The marks `message` and `unconfirmed` are set from these results alone, whatever the
 * model has written there. A source that comes out the same is returned as the same object, from
 * which `changed` is told.
 */
import { isJsonObject, type JsonObject } from '../../contract/json-object.ts';
import { UNCONFIRMED_LINK } from '../../dashboard-spec/vocabulary.ts';
import { pageKey, webPageAddress } from '../../shared/web-address.ts';
import type { TurnTrail } from './turn-trail.ts';

export interface ConfirmedSources {
  /** As many as were given, in the same order. */
  readonly sources: readonly JsonObject[];
  /** Tell the model what couldn't be confirmed, and what to do about it. */
  readonly notes: readonly string[];
  readonly changed: boolean;
}

/**
 * Has to name each field that `confirmSources` may rewrite or remove, or a source could skip the
 * check with a claim of its own.
 */
const CHECKED_FIELDS = ['links', 'quote', 'message', 'unconfirmed'];

/**
 * A field counts by being there, even as an empty list. Sources that rest on words count without
 * any field, as they may gain a `message`.
 */
export const needsCheck = (source: JsonObject) =>
  restsOnWords(source) || CHECKED_FIELDS.some((field) => Object.hasOwn(source, field));

const restsOnWords = ({ kind }: JsonObject) => kind === 'user_words' || kind === 'conversation';

/**
 * Keeps the links to pages that the chat has seen, and names the message in which the person said what is quoted.
 * `earlier` are the sources that the dashboard had before.
 */
export function confirmSources(
  sources: readonly JsonObject[],
  trail: TurnTrail,
  earlier: readonly unknown[] = [],
): ConfirmedSources {
  const before = earlier.filter(isJsonObject);
  const seen = pagesOf(trail.pages);
  const answered = pagesOf(trail.connectorAnswers.flatMap(addressesIn));
  const linkedBefore = pagesOf(before.flatMap((source) => linksOf(source).map(({ url }) => url)));
  // Made once for all sources, so the messages are normalised a single time.
  const messageOf = messageFinder(trail, before);
  const notes: string[] = [];

  const confirmed = sources.map((source, index) => {
    const id = typeof source.id === 'string' ? ` ("${source.id}")` : '';
    const note = (field: string, text: string) => notes.push(`sources[${index}]${id}.${field}: ${text}`);
    const isOfConnector = source.kind === 'connector';

    const given = linksOf(source);
    const links = given.flatMap((link) => {
      const key = keyOf(link.url);
      // The turn's own pages come first, so their spelling wins. An address without a key finds
      // nothing, because `pagesOf` stores no null key.
      const url = seen.get(key) ?? (isOfConnector ? answered.get(key) : undefined) ?? linkedBefore.get(key);
      if (url === undefined) note('links', unseenLink(link.url, isOfConnector));
      return url === undefined ? [] : [{ ...link, url }];
    });
    const quote = quoteOf(source);
    const message = messageOf(source, quote);
    // Only a quote that can't be found is reported; a source without a quote may end with no
    // message silently.
    if (quote !== null && message === null) note('quote', unsaidQuote(quote));

    // The model's own `message` and `unconfirmed` always go and return only if the check sets
    // them. `links` goes when it is a list of which nothing is left.
    const dropped = ['message', 'unconfirmed', ...(Array.isArray(source.links) && links.length === 0 ? ['links'] : [])];
    // `links` is overwritten where it stood, so the order of fields stays and the comparison below
    // sees no difference if the addresses are the same.
    const checked: JsonObject = {
      ...Object.fromEntries(Object.entries(source).filter(([field]) => !dropped.includes(field))),
      ...(links.length > 0 && { links }),
      ...(links.length < given.length && { unconfirmed: true }),
      ...(message !== null && { message }),
    };
    return JSON.stringify(checked) === JSON.stringify(source) ? source : checked;
  });
  return { sources: confirmed, notes, changed: confirmed.some((source, index) => source !== sources[index]) };
}

const unseenLink = (url: string, isOfConnector: boolean) => {
  const outcome = `so the dashboard shows no link and marks the source «${UNCONFIRMED_LINK}».`;
  return isOfConnector
    ? `${url} came in no connector answer and was opened by no page in this turn, ${outcome} Give the address the connector answered with.`
    : `${url} was not opened and not found by a web search in this turn, ${outcome} Open the page (webfetch) and call show_artifact again to keep the link.`;
};

const unsaidQuote = (quote: string) =>
  `"${quote}" is in no message of the person in this chat, so the source links to no message. Quote the person's words exactly as they were written.`;

interface Link extends JsonObject {
  readonly url: string;
}

/**
 * Entries without a text `url` are skipped here, so they vanish without a note and don't count as
 * dropped links.
 */
const linksOf = ({ links }: JsonObject): readonly Link[] =>
  Array.isArray(links)
    ? links.filter((link: unknown): link is Link => isJsonObject(link) && typeof link.url === 'string')
    : [];

function keyOf(address: string): string | null {
  const page = webPageAddress(address);
  return page && pageKey(page);
}

/** The address of each page as it came first. */
function pagesOf(addresses: readonly string[]): ReadonlyMap<string | null, string> {
  const pages = new Map<string | null, string>();
  for (const address of addresses) {
    const key = keyOf(address);
    if (key !== null && !pages.has(key)) pages.set(key, address.trim());
  }
  return pages;
}

/** What ends a sentence or closes a bracket around an address. It is tried at its first sign only, as it may be long. */
const AFTER_ADDRESS = /(?<![.,;:!?)\]}»])[.,;:!?)\]}»]+$/;

const addressesIn = (answer: string) =>
  (answer.replaceAll('\\/', '/').match(/https?:\/\/[^\s"'<>`\\]+/gi) ?? []).map((address) =>
    address.replace(AFTER_ADDRESS, ''),
  );

/**
 * A blank quote counts as none: its normalised text would be empty and so be found in every
 * message.
 */
const quoteOf = (source: JsonObject) => {
  const { quote } = source;
  return restsOnWords(source) && typeof quote === 'string' && quote.trim() !== '' ? quote : null;
};

/** Finds the person's message that a source rests on. */
function messageFinder({ messages, turnMessage }: TurnTrail, before: readonly JsonObject[]) {
  const said = messages.map(({ id, text }) => ({ id, words: wordsOf(text) }));
  const isPersons = (message: unknown): message is string => said.some(({ id }) => id === message);
  return (source: JsonObject, quote: string | null): string | null => {
    if (quote !== null) {
      const words = wordsOf(quote);
      // The latest message that contains the words wins. The `message` given in the source plays
      // no part when there is a quote.
      return said.findLast((message) => message.words.includes(words))?.id ?? null;
    }
    if (!restsOnWords(source)) return null;
    // The check of the type keeps two sources that both lack an id from being taken for the same
    // one.
    const earlier = before.find(({ id }) => typeof id === 'string' && id === source.id);
    const known = [source.message, earlier?.message].find(isPersons);
    // Without a known message, `user_words` falls back to the message that began the turn; a
    // `conversation` gets none.
    return known ?? (source.kind === 'user_words' ? turnMessage : null);
  };
}

/** Without what differs when the same is typed twice. */
const wordsOf = (text: string) =>
  text
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replaceAll(/[\u2010-\u2015\u2212]/g, '-')
    .replaceAll(/\s+/g, ' ')
    .trim();
