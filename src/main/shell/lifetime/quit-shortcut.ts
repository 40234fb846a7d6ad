import type { Application } from '../../../platform/application/application.ts';

const CTRL_Q = { code: 'KeyQ', control: true };

/** Ctrl+Q ends the program from any page; on macOS the system's menu does it. */
export function quitByShortcut(application: Application): void {
  if (process.platform === 'darwin') return;
  application.onPage((page) => {
    page.swallowKeys([CTRL_Q]);
    page.onKey(({ type, code, control, alt, shift, meta, repeat }) => {
      if (type === 'down' && code === CTRL_Q.code && control && !(alt || shift || meta || repeat)) application.quit();
    });
  });
}
