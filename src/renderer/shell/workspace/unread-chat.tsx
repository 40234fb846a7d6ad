import { useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { ChatHeader } from './session/chat-header.tsx';
import { useWorkspace } from './workspace-context.ts';

/** In the place of a chat whose history can't be read: nothing can be written there, since it isn't known what came before. */
export function UnreadChat({ title }: { readonly title: string }) {
  const { actions } = useWorkspace();
  const [reading, setReading] = useState(false);
  const readAgain = async () => {
    setReading(true);
    await actions.reopenActive();
    setReading(false);
  };
  return (
    <>
      <ChatHeader title={title} />
      <main className="flex flex-1 flex-col items-center justify-center gap-4 px-4 pb-12 text-center">
        <p role="alert" className="max-w-prose text-balance">
          Не удалось загрузить переписку. Попробуйте ещё раз.
        </p>
        <Button look="primary" off={reading} onClick={readAgain}>
          Повторить
        </Button>
      </main>
    </>
  );
}
