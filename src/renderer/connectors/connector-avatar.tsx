interface ConnectorAvatarProps {
  readonly name: string;
  /** On a page of its own. */
  readonly large?: boolean;
}

/** Stands for a connector beside its name. */
export function ConnectorAvatar({ name, large = false }: ConnectorAvatarProps) {
  const [initial = '?'] = name.trim();
  return (
    <span
      aria-hidden="true"
      className={`flex shrink-0 items-center justify-center rounded-control bg-muted font-medium ${large ? 'size-11 text-title' : 'size-8'}`}
    >
      {initial.toUpperCase()}
    </span>
  );
}
