import { toast } from '../toasts/toast-store.ts';

/** Tells whether the text has reached the clipboard. */
async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return copySelected(text);
  }
}

/** As `copyText`, and the person hears of a failure. */
export async function copyToClipboard(text: string): Promise<boolean> {
  const copied = await copyText(text);
  if (!copied) {
    toast({
      variant: 'destructive',
      title: 'Копирование',
      description: 'Оболочка не дала доступ к буферу обмена.',
    });
  }
  return copied;
}

/** The older road, which needs neither a permission nor a focused window. */
function copySelected(text: string): boolean {
  const focused = document.activeElement;
  const field = document.createElement('textarea');
  field.value = text;
  field.readOnly = true;
  field.style.cssText = 'position: fixed; opacity: 0';
  // An open dialog takes the focus back from whatever lies outside of it.
  (focused?.closest('[role="dialog"]') ?? document.body).append(field);
  try {
    field.select();
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    field.remove();
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  }
}
