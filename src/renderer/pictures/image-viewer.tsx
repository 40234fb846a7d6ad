/*
 * Draws the dialog that shows one picture large and lets a person step through the others, copy or
 * save. The element that was pressed comes from the viewer state; the gallery around it is read
 * from the page at once, and read again in full if parts of the chat weren't there yet. Position
 * and list are kept together in one state, which both the arrows and the late full reading
 * replace. The actions below the title work on the address a picture was made of, not on the one
 * it is drawn from.
 */
import ChevronLeft from 'lucide-react/icons/chevron-left';
import ChevronRight from 'lucide-react/icons/chevron-right';
import { type KeyboardEvent, type MouseEvent, useEffect, useState } from 'react';
import { shownName } from '../../shared/hidden-characters.ts';
import { Button } from '../kit/button.tsx';
import { copyImageToClipboard } from '../kit/copy-to-clipboard.ts';
import { Dialog, DialogContent, DialogTitle } from '../kit/dialog.tsx';
import { bridge } from '../page-bridge.ts';
import { useThreadRuntime } from '../thread-runtime/use-thread.ts';
import { galleryNow, type Picture, wholeGallery } from './gallery.ts';
import { isPictureUrl } from './picture-types.ts';
import { closeViewer, emptyViewer, useViewer } from './viewer-state.ts';

/** Shows the pictures of a chat large, over the whole window. */
export function ImageViewer() {
  const { origin, open } = useViewer();
  // The effect does nothing on mount; emptyViewer is its cleanup and runs when the viewer leaves
  // the page.
  useEffect(() => emptyViewer, []);
  // Key presses end at the dialog's content, so React handlers further out don't act on them too.
  // The arrow handler sits deeper inside and has run by then.
  return (
    <Dialog open={open} onOpenChange={closeViewer}>
      <DialogContent
        aria-describedby={undefined}
        showCloseButton={false}
        data-viewer=""
        onOpenAutoFocus={focusStage}
        onKeyDown={(press) => press.stopPropagation()}
        className="inset-0 m-0 h-auto max-h-none max-w-none overflow-hidden rounded-none border-0 bg-background/95 p-0 shadow-none data-[state=closed]:animate-vanish data-[state=open]:animate-appear"
      >
        {origin && <ViewedGallery origin={origin} />}
      </DialogContent>
    </Dialog>
  );
}

/** Its keys work from the start, and no button stands out. */
function focusStage(event: Event): void {
  // Without this the dialog would go on to place the focus itself after the stage has received it.
  event.preventDefault();
  // The stage is the first element with a tabindex in the content; its -1 allows focus from code
  // but keeps it out of the Tab order.
  if (event.currentTarget instanceof HTMLElement) event.currentTarget.querySelector<HTMLElement>('[tabindex]')?.focus();
}

function ViewedGallery({ origin }: { readonly origin: HTMLElement }) {
  const { thread } = useThreadRuntime();
  const [{ pictures, at, whole }, setGallery] = useState(() => galleryNow(origin, thread));
  // Until the gallery is whole it usually holds just the pressed picture, and the full reading
  // replaces it. If that reading comes back with whole still false, the dependencies haven't
  // changed, so the effect doesn't start over.
  useEffect(() => {
    // Cleared by the cleanup, which stops the waiting in wholeGallery and makes it give null, so a
    // closed viewer gets no late state.
    let wanted = true;
    if (!whole) void wholeGallery(origin, thread, () => wanted).then((found) => found && setGallery(found));
    return () => {
      wanted = false;
    };
  }, [origin, thread, whole]);

  const several = pictures.length > 1;
  // The length is added because % keeps a minus sign in JavaScript: from the first of three back
  // is (0 - 1 + 3) % 3 = 2, the last.
  const move = (step: number) => setGallery({ pictures, at: (at + step + pictures.length) % pictures.length, whole });
  const moveByKey = ({ key }: KeyboardEvent) => {
    if (several && key === 'ArrowRight') move(1);
    if (several && key === 'ArrowLeft') move(-1);
  };
  // A click on the picture or a button bubbles up with another target, so only the bare area
  // around them closes the viewer.
  const closeBeside = ({ target, currentTarget }: MouseEvent) => {
    if (target === currentTarget) closeViewer();
  };

  // With no viewable image in the gallery, at is 0 and the list is empty, so nothing is drawn.
  const picture = pictures[at];
  if (!picture) return null;
  // The number is shown only for a whole gallery, as the count could still grow. The key gives a
  // picture with another source a fresh img element, so the previous one doesn't linger while it
  // loads.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the dialog around it has the role
    <div tabIndex={-1} onKeyDown={moveByKey} className="flex h-full flex-col outline-none">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard has Escape */}
      <div onClick={closeBeside} className="flex h-14 shrink-0 items-center gap-1 pr-3 pl-5">
        <DialogTitle className="mr-auto flex min-w-0 font-normal whitespace-pre tabular-nums">
          <span className="truncate">{shownName(picture.name)}</span>
          {whole && <span>{` · ${at + 1} из ${pictures.length}`}</span>}
        </DialogTitle>
        <PictureActions picture={picture} />
        <Button size="small" onClick={closeViewer}>
          Закрыть
        </Button>
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard has Escape */}
      <div
        onClick={closeBeside}
        className="grid min-h-0 flex-1 grid-cols-[2.5rem_minmax(0,1fr)_2.5rem] grid-rows-[minmax(0,1fr)] items-center justify-items-center gap-2 px-3 pb-6"
      >
        {several && <MoveButton label="Предыдущая картинка" icon={ChevronLeft} onClick={() => move(-1)} />}
        <img
          key={picture.source}
          src={picture.source}
          alt={picture.name}
          referrerPolicy="no-referrer"
          className="col-start-2 row-start-1 max-h-full max-w-full object-contain"
        />
        {several && <MoveButton label="Следующая картинка" icon={ChevronRight} onClick={() => move(1)} />}
      </div>
    </div>
  );
}

interface MoveButtonProps {
  readonly label: string;
  readonly icon: typeof ChevronLeft;
  readonly onClick: () => void;
}

function MoveButton({ label, icon: Icon, onClick }: MoveButtonProps) {
  return (
    <Button size="icon" aria-label={label} onClick={onClick} className="row-start-1 size-10">
      <Icon aria-hidden="true" size={24} />
    </Button>
  );
}

const NOTICE_MS = 2500;
const VIEW_ONLY_HINT = 'Эту картинку можно только посмотреть';

function PictureActions({ picture }: { readonly picture: Picture }) {
  // An object rather than a bare string: the same text twice is still a new value, so its timer
  // starts again.
  const [notice, setNotice] = useState<{ readonly text: string } | null>(null);
  const [busy, setBusy] = useState(false);
  useEffect(() => {
    if (!notice) return;
    const timer = setTimeout(() => setNotice(null), NOTICE_MS);
    return () => clearTimeout(timer);
  }, [notice]);

  // A picture at a web address, for example, can be shown, but its bytes aren't in the address to
  // copy or save.
  const viewOnly = !isPictureUrl(picture.url);
  // Both buttons share busy, so one action has to end before another starts. An act must report
  // failure by its text: a rejection would skip setBusy(false) and leave both off.
  const buttonFor = (label: string, act: (picture: Picture) => Promise<string | null>) => {
    const press = async () => {
      setBusy(true);
      const text = await act(picture);
      setBusy(false);
      // Null adds no notice, and one that already stands runs out its time.
      if (text) setNotice({ text });
    };
    return (
      <Button
        size="small"
        off={viewOnly || busy}
        title={viewOnly ? VIEW_ONLY_HINT : undefined}
        onClick={press}
        className="aria-disabled:pointer-events-auto"
      >
        {label}
      </Button>
    );
  };
  return (
    <>
      <span role="status" className="px-2 text-small whitespace-nowrap text-muted-foreground">
        {notice?.text}
      </span>
      {buttonFor('Копировать', copyPicture)}
      {buttonFor('Скачать', savePicture)}
    </>
  );
}

async function copyPicture({ url }: Picture): Promise<string> {
  return (await copyImageToClipboard(url)) ? 'Скопировано' : 'Не удалось скопировать';
}

/** Null when the person has thought better of it. */
async function savePicture({ name, url }: Picture): Promise<string | null> {
  // A rejected call becomes null, which passes the check for cancelled and ends in the failure
  // text.
  const saved = await bridge()
    .chat.saveImage({ filename: name, dataUrl: url })
    .catch(() => null);
  if (saved?.state === 'cancelled') return null;
  return saved?.state === 'saved' ? 'Сохранено' : 'Не удалось сохранить';
}
