export function DataAdminTab() {
  return null;
}
