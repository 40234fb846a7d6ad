import Cuboid from 'lucide-react/icons/cuboid';
import { useCallback, useEffect, useMemo, useState } from 'react';
import { hasHiddenCharacters } from '../../../shared/hidden-characters.ts';
import { Button } from '../../kit/button.tsx';
import { HIDDEN_SCRIPT_REFUSAL } from '../../wording/agent-refusals.ts';
import { BLENDER_WARNING } from '../../wording/local-app-wording.ts';
import { ExactText } from '../exact-text.tsx';
import type { PermissionRequest } from '../permission-request.ts';
import { readScriptText } from '../script-text.ts';
import { READING_HEIGHT, RequestDialog, type RequestDialogProps } from './request-dialog.tsx';

interface BlenderPythonDialogProps extends RequestDialogProps {
  /** The open chat's folder. */
  readonly directory: string;
}

/** Before a script runs in Blender. Only what the person could read to its end can be allowed. */
export function BlenderPythonDialog({ request, directory, busy, onReply, onStop }: BlenderPythonDialogProps) {
  const script = useScriptText(request, directory);
  const code = typeof script === 'string' ? null : script.code;
  const isHiding = useMemo(() => code !== null && hasHiddenCharacters(code), [code]);
  const { reading, box } = useReading();
  const refusal = isHiding ? HIDDEN_SCRIPT_REFUSAL : undefined;
  return (
    <RequestDialog
      icon={Cuboid}
      title="Выполнить скрипт в Blender?"
      label="Выполнить скрипт в Blender"
      wide
      busy={busy}
      onStop={onStop}
      onRefuse={() => onReply('reject', undefined, refusal)}
      allow={
        <Button
          look="primary"
          disabled={code === null || isHiding || reading === null || reading === 'unread'}
          off={busy}
          onClick={() => code !== null && onReply('once', code)}
        >
          Выполнить этот скрипт
        </Button>
      }
    >
      <p className="text-muted-foreground">{BLENDER_WARNING[0]}</p>
      {script === 'loading' && (
        <p role="status" className="h-72">
          Загружаю текст скрипта…
        </p>
      )}
      {script === 'unavailable' && <p role="alert">Не удалось показать текст скрипта, поэтому разрешить его нельзя.</p>}
      {code !== null && <ExactText ref={box} aria-label="Текст скрипта" text={code} className={READING_HEIGHT} />}
      {isHiding && (
        <p role="alert" className="text-destructive">
          В скрипте есть скрытые символы, они показаны как [U+…]. Выполнить такой скрипт нельзя: на экране он выглядел
          бы не так, как сработает.
        </p>
      )}
      {!isHiding && (reading === 'unread' || reading === 'read') && (
        // It keeps its place: the buttons don't move once they can be pressed.
        <p className={`text-muted-foreground ${reading === 'read' ? 'invisible' : ''}`}>
          Прокрутите текст до конца, чтобы его можно было разрешить.
        </p>
      )}
    </RequestDialog>
  );
}

type ScriptText = 'loading' | 'unavailable' | { readonly code: string };

/** The script that the request is about, as it stands in the chat. */
function useScriptText({ sessionID, folder, messageID, callID }: PermissionRequest, chatFolder: string): ScriptText {
  const directory = folder || chatFolder;
  const isKnown = Boolean(messageID && callID && directory);
  const [script, setScript] = useState<ScriptText>('loading');
  useEffect(() => {
    if (!messageID || !callID || !directory) return;
    let isOpen = true;
    void readScriptText({ sessionID, directory }, { messageID, callID }).then((code) => {
      if (isOpen) setScript(code === null ? 'unavailable' : { code });
    });
    return () => {
      isOpen = false;
    };
  }, [sessionID, directory, messageID, callID]);
  return isKnown ? script : 'unavailable';
}

/** As near to the end as rounding allows. */
const END_PX = 2;

/** How far the person has read the text in `box`. A "short" one is in view as a whole. */
function useReading() {
  const [reading, setReading] = useState<'short' | 'unread' | 'read' | null>(null);
  const box = useCallback((element: HTMLElement) => {
    const look = () => {
      const { clientHeight, scrollTop, scrollHeight } = element;
      // One that isn't on the screen has no height.
      if (clientHeight === 0) return;
      const isAtEnd = scrollHeight - scrollTop - clientHeight <= END_PX;
      setReading((before) => {
        if (!isAtEnd) return before ?? 'unread';
        return before === 'unread' ? 'read' : (before ?? 'short');
      });
    };
    const observer = new ResizeObserver(look);
    observer.observe(element);
    element.addEventListener('scroll', look);
    return () => observer.disconnect();
  }, []);
  return { reading, box };
}
