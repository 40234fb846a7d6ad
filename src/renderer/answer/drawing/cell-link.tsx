import type { ReactNode } from 'react';
import type { CellLink as Cells } from '../../../shared/local-applications.ts';
import { bridge } from '../../bridge.ts';
import { toast } from '../../kit/toasts/toast-store.ts';

/** Shows cells of an open workbook in Excel. */
export function CellLink({ cells, children }: { readonly cells: Cells; readonly children: ReactNode }) {
  async function show() {
    try {
      const shown = await bridge().office.goToCell(cells);
      if (!shown.ok) toast({ title: shown.reason });
    } catch {
      toast({ title: 'Не получилось перейти к ячейке' });
    }
  }
  return (
    // biome-ignore lint/a11y/useValidAnchor: it stands among the links of a text and looks like them
    <a
      href="#"
      title={`Показать в Excel: ${cells.sheet}!${cells.range}`}
      onClick={(click) => {
        click.preventDefault();
        void show();
      }}
      onAuxClick={(click) => click.preventDefault()}
    >
      {children}
    </a>
  );
}
