interface PresetsAdminTabProps {
  /** Whoever is signed in; their unsaved preset is kept for them. */
  readonly selfId: string | null;
  readonly onDirtyChange: (dirty: boolean) => void;
}

export function PresetsAdminTab(_props: PresetsAdminTabProps) {
  return null;
}
