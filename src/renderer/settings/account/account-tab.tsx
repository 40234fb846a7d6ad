/*
 * Lists who is signed in, the server and how the token is stored, with a logout button that only
 * calls back to the parent.
 */
import { useQueryClient } from '@tanstack/react-query';
import LogOut from 'lucide-react/icons/log-out';
import { useEffect } from 'react';
import type { SessionState } from '../../../shared/session-state.ts';
import { Button } from '../../kit/button.tsx';
import { rereadPerson, usePerson } from '../../organisation/person.ts';

interface AccountTabProps {
  readonly state: Pick<SessionState, 'serverOrigin' | 'persistenceEnabled'>;
  readonly onLogout: () => void;
}

/** Who is signed in, and where. */
export function AccountTab({ state: { serverOrigin, persistenceEnabled }, onLogout }: AccountTabProps) {
  const person = usePerson();
  const cache = useQueryClient();
  // Asks for the person anew each time the tab is mounted. The `void` drops the return value,
  // since React would take anything returned here for a cleanup function.
  useEffect(() => void rereadPerson(cache), [cache]);
  // `||` puts the dash in place of an empty name or email as well as of a person who isn't known
  // yet; `??` would leave an empty line.
  const fields = [
    ['Имя', person?.name || '—'],
    ['Email', person?.email || '—'],
    ['Сервер', serverOrigin],
    ['Хранение токена', persistenceEnabled ? 'включено' : 'только на время сессии'],
  ] as const;
  return (
    <div className="flex flex-col items-start gap-6">
      <dl className="flex w-full flex-col gap-4">
        {fields.map(([label, value]) => (
          <div key={label}>
            <dt className="text-caption font-medium tracking-wide text-muted-foreground uppercase">{label}</dt>
            <dd title={value} className="truncate">
              {value}
            </dd>
          </div>
        ))}
      </dl>
      <Button look="outline" onClick={onLogout}>
        <LogOut aria-hidden="true" size={16} />
        Выйти
      </Button>
    </div>
  );
}
