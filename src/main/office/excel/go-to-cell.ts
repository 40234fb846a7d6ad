/*
 * Follows a cell link: finds the workbook by its title, asks its Excel to show the range, and
 * turns each failure it handles into a Russian sentence for the person. A link carries a title and
 * no document id, so equal titles have to be told apart here.
 */
import { RPC_EDITOR_MODAL, RPC_INVALID_REQUEST, SPREADSHEET_PROFILE } from '../../../contract/document-driver.ts';
import { RpcError } from '../../../contract/rpc-error.ts';
import { GOES_TO_CELLS, SPREADSHEET_GO_TO } from '../../../contract/spreadsheet-driver.ts';
import type { CellLink } from '../../../shared/local-applications.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import type { DocumentRegistry } from '../hub/document-registry.ts';

const GO_TO_TIMEOUT_MS = 3000;

/** Shows the person the cells that an answer has named. */
export async function goToCell(registry: DocumentRegistry, { book, sheet, range }: CellLink): Promise<Result<null>> {
  const named = registry.snapshot(SPREADSHEET_PROFILE).documents.filter(({ title }) => title === book);
  // Among equally named workbooks the active one wins, otherwise the first listed. With no match,
  // chosen stays undefined and the check below refuses.
  const chosen = named.find(({ active }) => active) ?? named[0];
  const located = chosen && registry.locate(chosen.documentId);
  if (!located?.capabilities.includes(GOES_TO_CELLS)) {
    return refusal(`Книга «${book}» сейчас не открыта в Excel или Excel не подключён.`);
  }
  // The deadline goes along as a point in time, the same three seconds that the request itself
  // waits.
  const params = { key: located.key, sheet, range, expiresAt: Date.now() + GO_TO_TIMEOUT_MS };
  try {
    await located.channel.request(SPREADSHEET_GO_TO, params, GO_TO_TIMEOUT_MS);
    return success(null);
  } catch (error) {
    // Errors other than an RpcError, and codes not named below, end in the general refusal.
    const code = error instanceof RpcError ? error.code : null;
    if (code === RPC_EDITOR_MODAL) {
      return refusal('Excel занят: закончите ввод в ячейке или закройте открытое окно и нажмите ещё раз.');
    }
    if (code === RPC_INVALID_REQUEST) {
      return refusal(`Не получилось показать ${range} на листе «${sheet}»: листа нет, он скрыт или такой ячейки нет.`);
    }
    return refusal('Excel не ответил. Посмотрите, не открыто ли в нём какое-нибудь окно.');
  }
}
