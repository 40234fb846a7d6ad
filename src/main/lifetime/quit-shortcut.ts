import type { Application } from '../../platform/application/application.ts';
import { isPressed } from '../../platform/menus/accelerator.ts';

const CTRL_Q = { code: 'KeyQ', control: true };

/** Ctrl+Q ends the program from any page; on macOS the system's menu does it. */
export function quitByShortcut(application: Application): void {
  if (process.platform === 'darwin') return;
  application.onPage((page) => {
    page.swallowKeys([CTRL_Q]);
    page.onKey((press) => {
      if (press.type === 'down' && !press.repeat && isPressed(CTRL_Q, press)) application.quit();
    });
  });
}
