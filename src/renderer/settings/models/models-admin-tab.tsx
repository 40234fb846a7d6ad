export function ModelsAdminTab() {
  return null;
}
