/*
 * Offers two buttons, one that reloads the message it is rendered in and one that asks for the
 * model picker, and renders nothing as soon as another message is the last or no reload is to be
 * had.
 */
import RotateCw from 'lucide-react/icons/rotate-cw';
import { requestModelPicker } from '../../composer/model-picker/model-picker-request.ts';
import { Button } from '../../kit/button.tsx';
import { useMessage, useThread } from '../../thread-runtime/use-thread.ts';
import { useReload } from '../rows/use-reload.ts';

/** What the person can do about a dashboard that couldn't be built, while nothing has followed it. */
export function DashboardRetry() {
  const reload = useReload();
  const id = useMessage((message) => message.id);
  const last = useThread(({ messages }) => messages.at(-1)?.id === id);
  // The hooks stand above this return, since React needs the same ones in each render.
  if (!last || !reload) return null;
  return (
    <div data-dashboard-retry="" className="flex flex-wrap gap-2">
      <Button look="outline" size="small" onClick={reload}>
        <RotateCw aria-hidden="true" size={14} />
        Попробовать ещё раз
      </Button>
      <Button size="small" onClick={requestModelPicker}>
        Выбрать другую модель
      </Button>
    </div>
  );
}
