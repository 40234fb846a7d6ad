/** Under what has failed. */
export function FailureLine({ text }: { text: string | null }) {
  // Null makes this `false`, for which React renders nothing, not even an alert.
  return (
    text !== null && (
      <p role="alert" className="text-center text-small text-balance text-destructive">
        {text}
      </p>
    )
  );
}
