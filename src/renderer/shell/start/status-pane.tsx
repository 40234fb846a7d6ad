import type { ReactNode } from 'react';

/** A narrow column for what can be said before there is anything to work with. */
export function NarrowColumn({ children }: { children: ReactNode }) {
  return (
    <main className="mx-auto flex h-full max-w-form flex-col justify-center gap-3 px-4 text-center">{children}</main>
  );
}

export function StatusPane({ children }: { children: ReactNode }) {
  return (
    <NarrowColumn>
      <h1 className="text-title font-semibold">Orvanta</h1>
      <p role="alert" className="text-destructive text-balance">
        {children}
      </p>
    </NarrowColumn>
  );
}
