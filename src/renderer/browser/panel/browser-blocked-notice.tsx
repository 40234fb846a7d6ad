/*
 * Shows what a site was just refused, for the rest of eight seconds counted from the refusal
 * itself. The time of the refusal serves as its identity: an effect copies it into state and
 * starts a timer, and the notice stands only while the two are equal. The timer and the close
 * button both end it by emptying that state, so the same refusal, handed in again on a later
 * render, stays hidden. The kind of refusal picks the icon, the words and whether an ordinary
 * browser is offered.
 */
import type { LucideIcon } from 'lucide-react';
import BellOff from 'lucide-react/icons/bell-off';
import CameraOff from 'lucide-react/icons/camera-off';
import MapPinOff from 'lucide-react/icons/map-pin-off';
import MicOff from 'lucide-react/icons/mic-off';
import Printer from 'lucide-react/icons/printer';
import ShieldOff from 'lucide-react/icons/shield-off';
import TextCursor from 'lucide-react/icons/text-cursor';
import X from 'lucide-react/icons/x';
import { useEffect, useState } from 'react';
import type { BrowserTab } from '../../../shared/browser-thread.ts';
import { Button } from '../../kit/button.tsx';

/**
 * Counted from `at`, not from mounting, so a notice that mounts late gets only what is left.
 */
const SHOWN_MS = 8000;

/** What a site has asked for, by the words of the notice. */
const ASKED_FOR: Readonly<Record<string, string>> = {
  camera: 'камеру',
  microphone: 'микрофон',
  'camera-and-microphone': 'камеру и микрофон',
  location: 'местоположение',
  notifications: 'уведомления',
  midi: 'доступ к MIDI-устройствам',
  'clipboard-read': 'чтение буфера обмена',
  fullscreen: 'полноэкранный режим',
  'external-app': 'открыть приложение на компьютере',
  download: 'скачивание файла',
  'picture-in-picture': 'видео поверх окон',
};

/** What works in an ordinary browser only. */
const LEFT_TO_OTHERS: Readonly<Record<string, string>> = {
  prompt: 'Сайт хотел спросить текст — откройте страницу в обычном браузере',
  print: 'Напечатать можно в обычном браузере',
};

/**
 * Kinds without an entry, such as `download`, get `ShieldOff`.
 */
const ICONS: Readonly<Record<string, LucideIcon>> = {
  camera: CameraOff,
  microphone: MicOff,
  'camera-and-microphone': CameraOff,
  location: MapPinOff,
  notifications: BellOff,
  prompt: TextCursor,
  print: Printer,
};

interface BrowserBlockedNoticeProps {
  readonly blocked: BrowserTab['blocked'];
  readonly onOpenOutside: () => void;
}

/** Tells for a moment what a site was refused. */
export function BrowserBlockedNotice({ blocked, onOpenOutside }: BrowserBlockedNoticeProps) {
  /** When that was asked which is being told. */
  const [told, setTold] = useState<number | null>(null);
  const at = blocked?.at ?? null;
  useEffect(() => {
    // A refusal 7500 ms old has 500 ms left; one 8000 ms old has 0 and is never told.
    const left = (at ?? 0) + SHOWN_MS - Date.now();
    if (at === null || left <= 0) return;
    setTold(at);
    const timer = setTimeout(() => setTold(null), left);
    // Without this the timer of an earlier refusal would cut a newer one short.
    return () => clearTimeout(timer);
  }, [at]);
  // Both tests are needed: with nothing blocked `told` and `at` are both null, and so equal.
  if (!blocked || told !== at) return null;

  const { permission } = blocked;
  const Icon = ICONS[permission] ?? ShieldOff;
  const leftToOthers = LEFT_TO_OTHERS[permission];
  return (
    <div
      role="status"
      className="mx-2 mb-2 flex animate-appear items-center gap-2.5 rounded-control border border-border bg-card py-1 pr-1 pl-3 text-small"
    >
      <Icon aria-hidden="true" size={16} className="shrink-0 text-muted-foreground" />
      <p className="min-w-0 flex-1 py-1">
        {leftToOthers ?? `Сайт запросил ${ASKED_FOR[permission] ?? 'разрешение'} — заблокировано`}
      </p>
      {leftToOthers && (
        <Button look="outline" size="small" onClick={onOpenOutside}>
          Открыть в обычном браузере
        </Button>
      )}
      <Button
        size="icon"
        aria-label="Скрыть"
        onClick={() => setTold(null)}
        className="text-muted-foreground hover:text-foreground"
      >
        <X aria-hidden="true" size={16} />
      </Button>
    </div>
  );
}
