import { useEffect, useState } from 'react';
import { bridge } from '../../bridge.ts';
import { readIdentity, resolveUserLabel, userInitials } from './person-label.ts';

/** What the signed-in person is called; the server's address until it has told. */
export function usePerson(serverOrigin: string): { readonly label: string; readonly initials: string } {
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
  const identity = readIdentity(answer?.from === serverOrigin ? answer.body : null, serverOrigin);
  return { label: resolveUserLabel(identity), initials: userInitials(identity) };
}
