/*
 * Draws a fixed, centred notice from no props and no state. Its text promises that the chat is
 * kept nowhere and takes no files, so it has to change together with those rules.
 */
import Ghost from 'lucide-react/icons/ghost';

const MARK_SIZE = 32;

/** What an empty temporary chat shows. */
export function TemporaryWelcome() {
  return (
    <div className="flex min-h-0 flex-1 flex-col items-center justify-center px-4 text-center">
      <Ghost aria-hidden="true" size={MARK_SIZE} strokeWidth={1.5} className="mb-3 text-temporary" />
      <h1 className="text-greeting font-semibold tracking-tight">Временный чат</h1>
      <p className="mt-2 max-w-prose text-balance text-muted-foreground">
        Не попадёт в историю и на сервер. Исчезнет, когда вы уйдёте из чата.
      </p>
      <p className="max-w-prose text-balance text-muted-foreground">Файлы и картинки здесь прикрепить нельзя.</p>
    </div>
  );
}
