import { useEffect, useState } from 'react';
import { bridge } from '../../bridge.ts';
import { readIdentity, resolveUserLabel, userInitials } from './person-label.ts';

interface Person {
  readonly label: string;
  readonly initials: string;
  /** The server has told it. */
  readonly known: boolean;
}

/** What the signed-in person is called; the server's address until it has told. */
export function usePerson(serverOrigin: string): Person {
  const [answer, setAnswer] = useState<{ readonly from: string; readonly body: unknown } | null>(null);
  useEffect(() => {
    let gone = false;
    bridge()
      .api.request('me')
      .then((reply) => {
        if (!gone && reply.outcome === 'response' && reply.status === 200) {
          setAnswer({ from: serverOrigin, body: reply.body });
        }
      })
      // The address goes on standing for the name.
      .catch(() => {});
    return () => {
      gone = true;
    };
  }, [serverOrigin]);
  const known = answer?.from === serverOrigin;
  const identity = readIdentity(known ? answer.body : null, serverOrigin);
  return { label: resolveUserLabel(identity), initials: userInitials(identity), known };
}
