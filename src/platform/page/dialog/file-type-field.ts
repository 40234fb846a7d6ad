import type { FileFilter } from '../../dialogs/dialogs.ts';
import { element } from './element.ts';

/** Which kinds of files are shown; seen only where there is a choice. */
export function createFileTypeField(filters: readonly FileFilter[], label: string, onChange: () => void) {
  const field = element(
    'select',
    { hidden: filters.length < 2, ariaLabel: label, onchange: onChange },
    filters.map((filter) => element('option', { textContent: filter.name })),
  );
  const extensions = () => filters[Math.max(0, field.selectedIndex)]?.extensions ?? ['*'];
  return {
    element: field,
    admits: (file: string) =>
      extensions().some((extension) => extension === '*' || file.toLowerCase().endsWith(`.${extension.toLowerCase()}`)),
    /** For a new file whose name has none; empty where all kinds are shown. */
    extension: () => extensions()[0]?.replace('*', '') ?? '',
  };
}
