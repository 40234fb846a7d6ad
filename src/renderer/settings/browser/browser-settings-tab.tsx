export function BrowserSettingsTab() {
  return null;
}
