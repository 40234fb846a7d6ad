import { type ReactNode, use, useRef } from 'react';
import { CopyButton } from '../../kit/clipboard/copy-button.tsx';
import { copyRichToClipboard } from '../../kit/clipboard/copy-rich-to-clipboard.ts';
import { AnswerContext } from '../answer-context.ts';
import { readTable, tableHtml, tableText } from './table-content.ts';

export function AnswerTable({ children }: { readonly children: ReactNode }) {
  const table = useRef<HTMLTableElement>(null);
  const { growing } = use(AnswerContext);

  async function copy() {
    if (!table.current) return false;
    const [headers = [], ...rows] = readTable(table.current);
    return copyRichToClipboard(tableText([headers, ...rows]), tableHtml(headers, rows));
  }

  return (
    <div className="answer-table">
      <CopyButton label="Копировать таблицу" disabled={growing} copy={copy} />
      <div>
        <table ref={table}>{children}</table>
      </div>
    </div>
  );
}
