import { useApplicationInfo } from '../update/use-application-info.ts';

/** Tells that the program and its server don't fit; a program that is too old has its own banner. */
export function ContractNotice() {
  const info = useApplicationInfo();
  if (!info?.contractNotice || info.contractVerdict === 'box_newer') return null;
  return (
    <p role="status" className="shrink-0 bg-destructive-surface px-4 py-1.5 text-center text-small text-destructive">
      {info.contractNotice}
    </p>
  );
}
