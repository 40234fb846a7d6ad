export interface Notification {
  readonly title: string;
  readonly body: string;
  readonly onClick?: () => void;
}

export interface Notifications {
  /** False where the system shows none. */
  show(notification: Notification): Promise<boolean>;
}
