interface BugReportDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  readonly errorContext?: string | undefined;
  /** Somebody writes down what is said. */
  readonly canTranscribe: boolean;
}

export function BugReportDialog(_props: BugReportDialogProps) {
  return null;
}
