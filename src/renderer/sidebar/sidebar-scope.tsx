import { QueryClientProvider } from '@tanstack/react-query';
import { type ReactNode, useEffect, useState } from 'react';
import { LiveProvider } from '../turn/live/live-provider.tsx';
import { keepSessionsFresh } from './keep-sessions-fresh.ts';
import { createSidebarQueryClient } from './queries/sidebar-query-client.ts';

/** Around all that a signed-in person sees. Who signs in next begins with nothing of theirs. */
export function SidebarScope({ children }: { readonly children: ReactNode }) {
  const [cache] = useState(createSidebarQueryClient);
  useEffect(() => keepSessionsFresh(cache), [cache]);
  return (
    <QueryClientProvider client={cache}>
      <LiveProvider>{children}</LiveProvider>
    </QueryClientProvider>
  );
}
