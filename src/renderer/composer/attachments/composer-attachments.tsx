/*
 * Draws the attachments of the unsent message as a wrapping list, which is absent while there are
 * none. ComposerAttachment picks the form of each: a tile for a picture whose file is at hand and
 * which nothing speaks against, otherwise a chip with a state or a reason. A picture that can't be
 * read or drawn reports back through onBroken and becomes a chip. Both forms carry the same remove
 * button, which acts on the thread's composer, and the list follows from the composer's state.
 */
import LoaderCircle from 'lucide-react/icons/loader-circle';
import X from 'lucide-react/icons/x';
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { focusComposer } from '../../kit/focus-composer.ts';
import { isPictureType } from '../../pictures/picture-types.ts';
import { ViewablePicture } from '../../pictures/viewable-picture.tsx';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import { useComposer, useThreadRuntime } from '../../thread-runtime/use-thread.ts';
import { AttachmentChip, BLOCK_CHIP_MIME } from './attachment-chip.tsx';
import { factsOf } from './attachment-facts.ts';
import { whyNotTaken } from './file-types.ts';
import { readAsDataUrl } from './read-as-data-url.ts';

/** What goes with the message that is being written. */
export function ComposerAttachments({ seesPictures }: { readonly seesPictures: boolean }) {
  const attachments = useComposer((state) => state.attachments);
  const list = useRef<HTMLUListElement>(null);
  // Changes when a file joins at the end or the last one goes, but not when a status changes.
  // Progress in reading therefore doesn't move a list that the person has scrolled.
  const newest = attachments.at(-1)?.id;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the newest file comes into view
  useLayoutEffect(() => {
    // Runs after layout and before paint, so the list isn't first seen at its old position. With
    // no attachments there is no list, and the ref is null.
    if (list.current) list.current.scrollTop = list.current.scrollHeight;
  }, [newest]);
  // Has to stay below the hooks: React needs the same ones called on every render, also when the
  // list is empty.
  if (attachments.length === 0) return null;
  return (
    <ul
      ref={list}
      data-composer-chips=""
      aria-label="Файлы сообщения"
      className="-mt-1.5 flex max-h-[35vh] flex-wrap items-center gap-2 overflow-y-auto px-3.5 pt-1.5 pb-2.5"
    >
      {attachments.map((attachment) => (
        <li key={attachment.id} className="max-w-full">
          <ComposerAttachment attachment={attachment} seesPictures={seesPictures} />
        </li>
      ))}
    </ul>
  );
}

interface ComposerAttachmentProps {
  readonly attachment: Attachment;
  readonly seesPictures: boolean;
}

function ComposerAttachment({ attachment, seesPictures }: ComposerAttachmentProps) {
  // Never set back: the items are keyed by attachment id, so a broken picture stays a chip until
  // it is removed or the list goes away.
  const [broken, setBroken] = useState(false);
  const { file, status, contentType } = attachment;
  const isWaiting = status.type === 'requires-action';
  // Asked only of a file that waits to be sent; a running or failed one has its own state to tell.
  // The answer depends on the model, so choosing one that sees pictures turns a refused picture
  // back into a tile.
  const reason = isWaiting ? whyNotTaken(attachment, { acceptsImage: seesPictures }) : null;
  // A picture that is still running gets its tile too, as soon as it has a file. A failed one
  // needs the chip, because the tile has no place for a message.
  if (file && !broken && status.type !== 'incomplete' && reason === null && isPictureType(contentType)) {
    return <ComposerPictureTile attachment={attachment} file={file} onBroken={() => setBroken(true)} />;
  }
  const state = reason === null ? <DocumentState attachment={attachment} /> : <Refusal>{reason}</Refusal>;
  return (
    <AttachmentChip attachment={attachment} refused={status.type === 'incomplete' || reason !== null} state={state}>
      <RemoveButton attachment={attachment} className="-mr-1.5 size-6 text-muted-foreground hover:text-foreground" />
    </AttachmentChip>
  );
}

interface ComposerPictureTileProps {
  readonly attachment: Attachment;
  readonly file: File;
  readonly onBroken: () => void;
}

function ComposerPictureTile({ attachment, file, onBroken }: ComposerPictureTileProps) {
  const { name, contentType } = attachment;
  // The tile has its fixed size and its remove button while this is still null, so the neighbours
  // don't shift when the picture appears.
  const url = useFileAsDataUrl(file, contentType, onBroken);
  return (
    <div className="relative size-16 rounded-card bg-muted">
      {url && (
        <ViewablePicture
          url={url}
          name={name}
          onBroken={onBroken}
          className="size-16 rounded-card"
          pictureClassName="object-cover"
        />
      )}
      <RemoveButton
        attachment={attachment}
        className="absolute -top-1.5 -right-1.5 size-5 rounded-full bg-foreground text-background hover:bg-foreground/85"
      />
    </div>
  );
}

/** Null while it is being read. */
function useFileAsDataUrl(file: File, type: string, onBroken: () => void): string | null {
  const [url, setUrl] = useState<string | null>(null);
  // The parent passes a new function on every render. Called as an effect event, it stays out of
  // the dependencies, and the file isn't read again each time.
  const tellBroken = useEffectEvent(onBroken);
  useEffect(() => {
    // The cleanup turns this off, so a slow read of an earlier file can neither replace the URL of
    // the next one nor report that one as broken.
    let wanted = true;
    // A picture that is known by its name alone has no type of its own.
    readAsDataUrl(new Blob([file], { type })).then(
      (read) => wanted && setUrl(read),
      () => wanted && tellBroken(),
    );
    return () => {
      wanted = false;
    };
  }, [file, type]);
  return url;
}

function RemoveButton({ attachment, className }: { readonly attachment: Attachment; readonly className: string }) {
  const { composer } = useThreadRuntime();
  const remove = () => {
    // Not awaited: the focus goes to the message field at once, since the clicked button
    // disappears together with its file.
    void composer.remove(attachment.id);
    focusComposer();
  };
  return (
    <Button
      size="icon"
      aria-label={attachment.contentType === BLOCK_CHIP_MIME ? 'Убрать из сообщения' : 'Убрать файл'}
      onClick={remove}
      className={className}
    >
      <X aria-hidden="true" size={14} />
    </Button>
  );
}

/** A reason is also told behind the file's name, and begins small there. */
function Refusal({ children }: { readonly children: string }) {
  // The capital is only drawn, and the text itself keeps its small letter. `block` is needed
  // because ::first-letter has no effect on an inline element.
  return (
    <span role="alert" className="block first-letter:uppercase">
      {children}
    </span>
  );
}

const PARTIAL_HINT = 'Сервер прочитал только начало файла: описание и расчёты — по первым строкам.';
const STILL_PREPARING_HINT =
  'Файл сохранён на сервере и ещё готовится. Ассистент узнает об этом и сможет посчитать по нему позже.';

/** How far a document has got on its way into the message. */
function DocumentState({ attachment }: { readonly attachment: Attachment }) {
  // The order of the checks decides: running, failed, still preparing, ready. A file with both
  // stillPreparing and ready is thus shown as still preparing.
  const { status } = attachment;
  const { preparing, stillPreparing, ready, partial } = factsOf(attachment);
  if (status.type === 'running') {
    return (
      // As wide as its seconds will need: the files beside it stay where they are.
      <span className="flex min-w-28 items-center gap-1">
        <LoaderCircle aria-hidden="true" size={12} className="animate-spin" />
        {preparing ? <PreparingClock since={preparing.since} /> : 'читаю…'}
      </span>
    );
  }
  // `||` rather than `??`, so that an empty message also gets the general words.
  if (status.type === 'incomplete') return <Refusal>{status.message || 'Не удалось прочитать.'}</Refusal>;
  if (stillPreparing)
    return (
      <span title={STILL_PREPARING_HINT} className="block min-w-28">
        ещё готовится
      </span>
    );
  // Waiting without being ready leaves the state blank, as for a picture that has no file here.
  if (!ready) return null;
  return (
    <span className="block min-w-28">
      готов
      {partial && (
        <span title={PARTIAL_HINT} className="ml-1.5 text-attention">
          прочитан не до конца
        </span>
      )}
    </span>
  );
}

const PREPARING_TICK_MS = 1000;

function PreparingClock({ since }: { readonly since: number }) {
  // Date.now is passed, not called, so React asks for the time only when the state is first made.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), PREPARING_TICK_MS);
    return () => clearInterval(timer);
  }, []);
  // Taken from `since` rather than by counting ticks, so a delayed tick loses no time: 12.3
  // seconds give 12. Below one second, or when `since` lies ahead of `now`, no number is shown.
  const seconds = Math.floor((now - since) / 1000);
  return <>готовлю…{seconds > 0 && ` ${seconds} с`}</>;
}
