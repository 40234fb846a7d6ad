/*
 * Offers what can be done with a whole dashboard: point at it in the chat, save it as PDF or HTML,
 * or open the dashboards section. The component keeps one flag, which locks the menu while a save
 * runs. The savers below it talk to the bridge and report the end through toasts, so a failed save
 * comes back as an ordinary result and not as an exception.
 */
import Ellipsis from 'lucide-react/icons/ellipsis';
import MessageSquarePlus from 'lucide-react/icons/message-square-plus';
import { useState } from 'react';
import { isArtifactSpecV2 } from '../../../dashboard-spec/version-2/spec-v2.ts';
import type { DashboardPageExport, ShownDashboard } from '../../../shared/dashboard-requests.ts';
import { shownName } from '../../../shared/hidden-characters.ts';
import type { WithheldRows } from '../../../shared/html-export.ts';
import { openDashboards } from '../../cover/cover-store.ts';
import { Button } from '../../kit/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '../../kit/dropdown-menu.tsx';
import { toast } from '../../kit/toast-store.ts';
import { Hint } from '../../kit/tooltip.tsx';
import { bridge } from '../../page-bridge.ts';
import { finishFirst } from '../../state/unfinished-work.ts';

interface DashboardActionsProps {
  /**
   * The artifactId may be null; that is a dashboard without rows to export.
   */
  readonly picture: ShownDashboard & Pick<DashboardPageExport, 'artifactId'>;
  /** There is nothing that could be read. */
  readonly disabled: boolean;
  /** Only the latest version can be pointed at. */
  readonly latest: boolean;
  /**
   * Without it the button isn't drawn. With it but on an older version the button is merely
   * invisible and keeps its place, so the menu beside it doesn't move when versions are switched.
   */
  readonly onToChat?: (() => void) | undefined;
}

/**
 * Taken from the request type, so the menu can't offer a mode the request doesn't know.
 */
type Mode = DashboardPageExport['mode'];

/** What can be done with a whole dashboard. */
export function DashboardActions({ picture, disabled, latest, onToChat }: DashboardActionsProps) {
  const [saving, setSaving] = useState(false);
  // The flag is reset only after save resolves. A rejection would skip that and leave the menu
  // locked, so a saver has to turn a failed request into a result, as both do with FAILED.
  const run = async (save: () => Promise<void>) => {
    setSaving(true);
    await save();
    setSaving(false);
  };
  const pdf = () => void run(() => savePdf(picture));
  // Called while rendering with a mode, it returns the handler for that menu item; the save starts
  // when the item is chosen.
  const html = (mode: Mode) => () => void run(() => saveHtml(picture, mode));
  // Decides about the export with data only. The one without rows stays available, and the hint of
  // the disabled item says why.
  const hasRows = picture.artifactId !== null;
  return (
    <div className="flex shrink-0 items-center gap-1">
      {onToChat && (
        <Hint text="Сослаться на весь дашборд в сообщении" side="bottom">
          <Button
            size="small"
            aria-label="Дашборд в чат"
            off={disabled}
            onClick={onToChat}
            className={`px-2 ${latest ? '' : 'invisible'}`}
          >
            <MessageSquarePlus aria-hidden="true" size={16} />В чат
          </Button>
        </Hint>
      )}
      <DropdownMenu>
        <Hint text={saving ? 'Сохраняю…' : 'Ещё действия с дашбордом'} side="bottom">
          <DropdownMenuTrigger asChild disabled={saving}>
            <Button
              size="icon"
              aria-label="Ещё действия с дашбордом"
              className="text-muted-foreground hover:text-foreground"
            >
              <Ellipsis aria-hidden="true" size={18} />
            </Button>
          </DropdownMenuTrigger>
        </Hint>
        <DropdownMenuContent align="end">
          <DropdownMenuItem disabled={disabled} onSelect={pdf}>
            Скачать PDF
          </DropdownMenuItem>
          {isArtifactSpecV2(picture.spec) ? (
            <DropdownMenuSub>
              <DropdownMenuSubTrigger disabled={disabled}>Сохранить в HTML</DropdownMenuSubTrigger>
              <DropdownMenuSubContent>
                <DropdownMenuItem disabled={!hasRows} onSelect={html('rows')}>
                  <Explained
                    name="С данными"
                    hint={
                      hasRows
                        ? 'Таблицы и сортировка работают без Orvanta'
                        : 'У этого дашборда нет наборов данных — доступен только файл без строк'
                    }
                  />
                </DropdownMenuItem>
                <DropdownMenuItem onSelect={html('aggregates')}>
                  <Explained name="Без строк" hint="Только то, что показано на дашборде" />
                </DropdownMenuItem>
              </DropdownMenuSubContent>
            </DropdownMenuSub>
          ) : (
            <DropdownMenuItem disabled={disabled} onSelect={html('aggregates')}>
              Сохранить в HTML
            </DropdownMenuItem>
          )}
          <DropdownMenuSeparator />
          <DropdownMenuItem onSelect={openDashboards}>Открыть в «Дашбордах»</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
    </div>
  );
}

function Explained({ name, hint }: { readonly name: string; readonly hint: string }) {
  return (
    <span className="flex max-w-64 flex-col">
      {name}
      <span className="text-caption text-muted-foreground">{hint}</span>
    </span>
  );
}

/**
 * Has the shape of a failed answer, so a rejected request and a reported failure go through the
 * same branch. It carries no reason, which makes tellFailure use its default advice.
 */
const FAILED: { readonly state: 'failed'; readonly reason?: string } = { state: 'failed' };

function tellFailure(title: string, reason = 'Попробуйте ещё раз.'): void {
  toast({ variant: 'destructive', title, description: reason });
}

/** A long dashboard takes minutes. */
async function savePdf({ spec, version }: ShownDashboard): Promise<void> {
  const { chat } = bridge();
  // Made before the request, because three things need the same id: the request, the filter on
  // begun events and the call that stops the save.
  const savingId = crypto.randomUUID();
  // An error while stopping is dropped: the outcome told to the person comes from the save request
  // itself.
  const stop = () => void chat.stopPicturePdf(savingId).catch(() => {});
  // Does nothing until the begun event replaces it, so it can be called at the end even if that
  // event never came.
  let endNotice = () => {};
  // Listening starts before the request is sent, so an event that arrives early isn't missed.
  const stopListening = chat.onPicturePdfBegun((begun) => {
    // The event may belong to another save, whose notice isn't ours to show.
    if (begun !== savingId) return;
    const action = { label: 'Остановить', onClick: stop };
    endNotice = toast({ title: 'Сохраняю PDF…', duration: null, action }).dismiss;
  });
  // With the rejection turned into FAILED, the two clean-up calls below run after a failure too.
  const saved = await finishFirst(chat.savePicturePdf({ spec, version, savingId })).catch(() => FAILED);
  // From here on a late event can't open a notice that nothing would dismiss.
  stopListening();
  endNotice();
  // A result that is neither saved nor failed ends without a toast.
  if (saved.state === 'saved') toast({ title: 'PDF сохранён', description: shownName(saved.path) });
  else if (saved.state === 'failed') tellFailure('Не удалось сохранить PDF', saved.reason);
}

/** Why the rows aren't in the file, though they were asked for. */
const WITHHELD: Readonly<Partial<Record<WithheldRows, string>>> = {
  not_allowed: 'Выгрузка с данными недоступна, файл сохранён без строк.',
  forbidden: 'Выгрузка с данными запрещена администратором, файл сохранён без строк.',
  no_datasets: 'Наборов данных не нашлось, файл сохранён без строк.',
  too_large: 'Данные не поместились в файл (больше 50 МБ), он сохранён без строк.',
};

async function saveHtml(picture: DashboardActionsProps['picture'], mode: Mode): Promise<void> {
  // The whole picture goes along with the mode, including the artifactId that an export with rows
  // depends on.
  const saved = await bridge()
    .chat.saveDashboardHtml({ ...picture, mode })
    .catch(() => FAILED);
  if (saved.state === 'failed') tellFailure('Не удалось сохранить HTML', saved.reason);
  // Failure has been told above; any other outcome without a file ends silently.
  if (saved.state !== 'saved') return;
  // Explained only if rows were asked for. A reason without a text in WITHHELD gives undefined,
  // which the filter drops, leaving just the file name. For too_large the toast holds the sentence
  // about 50 МБ followed by the name.
  const withheld = mode === 'rows' && saved.withheld && WITHHELD[saved.withheld];
  toast({ title: 'HTML сохранён', description: [withheld, shownName(saved.path)].filter(Boolean).join(' ') });
}
