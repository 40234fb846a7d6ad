export interface TrayIcon {
  readonly tooltip: string;
  /** Path of the icon's file. */
  readonly icon: string;
  readonly items: readonly { readonly label: string; readonly onClick: () => void }[];
  readonly onClick: () => void;
}

export interface Tray {
  readonly available: boolean;
  /** False where there is no tray. */
  show(icon: TrayIcon): boolean;
  notify(title: string, body: string): boolean;
  remove(): void;
}

/** Chromium can't reach the system's tray. */
export const absentTray: Tray = {
  available: false,
  show: () => false,
  notify: () => false,
  remove: () => {},
};
