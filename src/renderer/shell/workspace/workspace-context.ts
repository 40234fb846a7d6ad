/*
 * Hands the workspace services down the React tree; the null default lets the hook notice a
 * missing provider and throw at once.
 */
import { createContext, useContext } from 'react';
import type { WorkspaceServices } from './workspace-services.ts';

const WorkspaceContext = createContext<WorkspaceServices | null>(null);

export const WorkspaceProvider = WorkspaceContext.Provider;

export function useWorkspace(): WorkspaceServices {
  const services = useContext(WorkspaceContext);
  if (services === null) throw new Error('useWorkspace must be used inside the workspace');
  return services;
}
