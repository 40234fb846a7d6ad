export interface Notification {
  readonly title: string;
  readonly body: string;
  readonly onClick?: () => void;
}

export interface Notifications {
  /** Fails where the system shows none. */
  show(notification: Notification): Promise<void>;
}
