/*
 * Draws one source of a dataset as a list entry: icon, title, badge, and the details it has. The
 * openers from context decide the form: with them titles, links and parts can be pressed, without
 * them the same entry is plain text with full addresses. SourceTitle chooses a single action for
 * the title, and a table assembled from several files gets a list of parts that unfolds under it.
 * That open state is the only state kept here.
 */
import { type ReactNode, useContext, useState } from 'react';
import type { ArtifactDatasetPart, ArtifactDatasetParts } from '../../../contract/artifacts.ts';
import type { Source } from '../../../dashboard-spec/spec-fields.ts';
import { UNCONFIRMED_LINK } from '../../../dashboard-spec/vocabulary.ts';
import { shownName } from '../../../shared/hidden-characters.ts';
import { type SourceOpeners, SourceOpenersContext } from '../view-services.ts';
import { GradeBadge } from './grades.tsx';

/**
 * The Record type demands an icon for each kind, so a new kind of source won't compile without
 * one.
 */
const SOURCE_ICONS: Readonly<Record<Source['kind'], string>> = {
  file: '▤',
  pasted_table: '▦',
  user_words: '❝',
  conversation: '☰',
  connector: '⇄',
  web: '◎',
  model_knowledge: '◇',
  artifact: '▣',
};

const UNCONFIRMED_HINT = 'Ассистент указал адрес, которого не открывал в этом ответе, — ссылку не показываем';
const OPEN_FILE = 'Открыть в «Мои файлы»';
const PART_GONE = 'файл удалён';
const PART_FOREIGN = 'файл недоступен';

interface SourceItemProps {
  readonly source: Source;
  /** Of the dataset that names the source. */
  readonly parts?: ArtifactDatasetParts | undefined;
}

/** One entry of a list of sources. */
export function SourceItem({ source, parts }: SourceItemProps) {
  const openers = useContext(SourceOpenersContext);
  const { id, kind, title, grade, detail, links = [], file, quote, unconfirmed } = source;
  // The number of links decides the layout. A single one makes the title itself the link and
  // leaves the address as a detail; with two or more the title isn't a link and all of them are
  // listed below.
  const [link, ...otherLinks] = links;
  return (
    <li className="source" data-source={id}>
      <span className="source-icon" aria-hidden="true">
        {SOURCE_ICONS[kind]}
      </span>
      <div className="source-body">
        <div className="source-head">
          <SourceTitle source={source} parts={parts} openers={openers} />
          <GradeBadge grade={grade} />
          {unconfirmed && (
            <span className="source-unconfirmed" title={UNCONFIRMED_HINT}>
              {UNCONFIRMED_LINK}
            </span>
          )}
        </div>
        {link && otherLinks.length === 0 && (
          <div className="source-detail">{openers ? hostOf(link.url) : link.url}</div>
        )}
        {otherLinks.length > 0 && (
          <div className="source-detail source-links">
            {links.map(({ url, title: name = hostOf(url) }) => (
              <SourceLink key={url} url={url} openers={openers}>
                {openers ? name : `${name}: ${url}`}
              </SourceLink>
            ))}
          </div>
        )}
        {kind === 'file' && file && file !== title && <div className="source-detail">{shownName(file)}</div>}
        {quote && <div className="source-detail">«{quote}»</div>}
        {detail && <div className="source-detail">{detail}</div>}
      </div>
    </li>
  );
}

/**
 * Passed down as a prop from SourceItem, which is the one place that reads the context.
 */
interface OpenersProps {
  /** None outside the application. */
  readonly openers: SourceOpeners | null;
}

interface SourceLinkProps extends OpenersProps {
  readonly url: string;
  readonly children: ReactNode;
}

function SourceLink({ url, openers, children }: SourceLinkProps) {
  // The link element comes from the openers, so whoever provides them decides how an address is
  // opened. Otherwise the address stays in a data attribute of a plain span.
  return openers ? (
    <openers.Link href={url}>{children}</openers.Link>
  ) : (
    <span data-source-address={url}>{children}</span>
  );
}

function SourceTitle({ source, parts, openers }: SourceItemProps & OpenersProps) {
  // A file source that names no file is looked up by its title. This must be the raw title: the
  // one prepared by shownName is for display.
  const { kind, links = [], file = source.title, message } = source;
  const title = shownName(source.title);
  const [link] = links;
  // The order of the checks is the order of preference: a single link, then the file or its parts,
  // then the chat message, then plain text.
  if (link && links.length === 1) {
    return (
      <SourceLink url={link.url} openers={openers}>
        {title}
      </SourceLink>
    );
  }
  if (openers && kind === 'file') {
    // The parts describe the dataset's table, while the dataset may name other sources too. Only a
    // source whose title or file equals the name of the parts stands for that table.
    const isWhole = parts && (parts.name === source.title || parts.name === file);
    // Any other file source opens its own file, whatever the parts say.
    const opened = isWhole ? soleFile(parts) : file;
    // soleFile gives null for several parts, and also for a single one that is deleted or has no
    // file name. In these cases the title unfolds the list, where the state of each part can be
    // read.
    if (isWhole && !opened) return <AssembledSource title={title} parts={parts} openers={openers} />;
    if (opened) {
      return (
        <button
          type="button"
          className="link-btn"
          title={OPEN_FILE}
          data-source-file={opened}
          onClick={() => openers.openFile(opened)}
        >
          {title}
        </button>
      );
    }
  }
  // Reached when there is no single link and no file to open, as with something said in the chat.
  if (openers && message) {
    return (
      <button
        type="button"
        className="link-btn"
        title="Показать сообщение в чате"
        data-source-message={message}
        onClick={() => openers.openMessage(message)}
      >
        {title}
      </button>
    );
  }
  return title;
}

/** Of a table that stands in one file only. */
const soleFile = ({ total, items: [part] }: ArtifactDatasetParts) =>
  total === 1 && part && !part.deleted ? part.file : null;

interface PartsProps {
  readonly parts: ArtifactDatasetParts;
  readonly openers: SourceOpeners;
}

/** A table that the server put together from several files. */
function AssembledSource({ title, parts, openers }: PartsProps & { readonly title: string }) {
  // Kept per source, so unfolding one table leaves the others folded.
  const [open, setOpen] = useState(false);
  return (
    <>
      <button
        type="button"
        className="link-btn"
        title="Показать части таблицы"
        data-source-parts={parts.total}
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        {title}
      </button>
      {open && <PartList parts={parts} openers={openers} />}
    </>
  );
}

function PartList({ parts: { total, items }, openers }: PartsProps) {
  // The total may exceed the items. With 3 items of 4 the last entry reads "ещё 1 из 4"; when the
  // numbers agree there is no such entry.
  return (
    <ul className="source-parts">
      {items.map((part, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two parts may read the same
        <li key={place}>
          <PartTitle part={part} openers={openers} />
        </li>
      ))}
      {items.length < total && (
        <li>
          Удалено насовсем: ещё {total - items.length} из {total}
        </li>
      )}
    </ul>
  );
}

function PartTitle({ part, openers }: { readonly part: ArtifactDatasetPart; readonly openers: SourceOpeners }) {
  const { file, sheet, deleted } = part;
  // A part with file «май.xlsx» and sheet «Итог» reads "май.xlsx — лист «Итог»". A null file is
  // replaced by the words for an unavailable one.
  const label = `${file === null ? PART_FOREIGN : shownName(file)}${sheet ? ` — лист «${sheet}»` : ''}`;
  // Checked before the button is drawn: a deleted part may still have a file name, but must not
  // offer to open it.
  if (deleted) {
    return (
      <span data-part-deleted="">
        {label} — {PART_GONE}
      </span>
    );
  }
  if (!file) return label;
  // The label is made for reading, so the raw name is what goes to openFile.
  return (
    <button
      type="button"
      className="link-btn"
      title={OPEN_FILE}
      data-source-part={file}
      onClick={() => openers.openFile(file)}
    >
      {label}
    </button>
  );
}

/** What a reader knows a page by. */
function hostOf(address: string): string {
  return URL.canParse(address) ? new URL(address).hostname.replace(/^www\./i, '') : address;
}
