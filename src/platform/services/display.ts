export interface Display {
  /** The main display without panels and docks, in page pixels. */
  workArea(): Promise<{ width: number; height: number }>;
}
