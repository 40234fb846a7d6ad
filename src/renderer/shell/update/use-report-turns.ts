import { useEffect } from 'react';
import { bridge } from '../../bridge.ts';

/** An update that waits is installed once no turn runs. */
export function useReportTurns(count: number): void {
  useEffect(() => bridge().update.reportTurns(count), [count]);
}
