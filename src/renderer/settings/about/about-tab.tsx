interface AboutTabProps {
  readonly serverOrigin: string;
  /** The releases have been marked seen. */
  readonly onSeen: () => void;
}

export function AboutTab(_props: AboutTabProps) {
  return null;
}
