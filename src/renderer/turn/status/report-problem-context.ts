import { createContext } from 'react';

/** Opens the report of a problem with this text; null where problems can't be reported. */
export const ReportProblemContext = createContext<((context: string) => void) | null>(null);
