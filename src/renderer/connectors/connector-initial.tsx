/** Stands for a connector beside its name. */
export function ConnectorInitial({ name }: { readonly name: string }) {
  return (
    <span
      aria-hidden="true"
      className="flex size-8 shrink-0 items-center justify-center rounded-control bg-muted font-medium"
    >
      {name.charAt(0).toUpperCase()}
    </span>
  );
}
