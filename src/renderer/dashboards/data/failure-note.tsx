/**
 * Shows a failure message as an alert; the retry button needs both repeats and an onRepeat
 * handler, so a caller may pass the handler without checking repeats itself.
 */
export interface Failure {
  readonly text: string;
  /** Whether asking again can help. */
  readonly repeats: boolean;
}

interface FailureNoteProps extends Failure {
  readonly onRepeat?: () => void;
}

/** Says why something isn't there. */
export function FailureNote({ text, repeats, onRepeat }: FailureNoteProps) {
  return (
    <p role="alert" className="data-note">
      {text}
      {repeats && onRepeat && (
        <>
          {' '}
          <button type="button" className="link-btn" onClick={onRepeat}>
            Повторить
          </button>
        </>
      )}
    </p>
  );
}
