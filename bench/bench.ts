/*
 * Runs the benchmarks one after another and prints a line for each figure as soon as its benchmark
 * is done. An error in one of them ends the run: lines already printed stay, and the later
 * benchmarks don't start.
 */
import { benchAgentInPages } from './agent-in-pages.ts';
import { benchBridge } from './bridge-round-trip.ts';
import { benchBrowserPanel } from './browser-panel.ts';
import { benchChatEdits } from './chat-edits.ts';
import { benchChatRows } from './chat-rows.ts';
import { benchCanonicalJson } from './check-json.ts';
import { benchShares } from './count-shares.ts';
import { benchExportedPage } from './exported-page.ts';
import { benchFindInChat } from './find-in-chat.ts';
import { benchFoldedEvents } from './fold-events.ts';
import { benchFullComposer } from './full-composer.ts';
import { benchLargeDraft, benchUnbrokenDraft } from './large-draft.ts';
import { benchLongChats } from './long-chats.ts';
import { benchLongFrame } from './long-frame.ts';
import { benchLook } from './look-at-page.ts';
import { benchMemory } from './memory.ts';
import { benchEngineWorkspace } from './prepare-workspace.ts';
import { benchReadDocument } from './read-document.ts';
import { benchEngineEvents } from './relay-events.ts';
import { benchSpecRepair } from './repair-spec.ts';
import { benchShownSpec } from './show-spec.ts';
import { benchSkillsSearch } from './skills-search.ts';
import { benchSortWorkbook } from './sort-workbook.ts';
import { benchSortedPages } from './sorted-pages.ts';
import { benchStartUp } from './start-up.ts';
import { benchTickedTools } from './tick-tools.ts';
import { benchWordToScreen } from './word-to-screen.ts';

export async function printFigures(): Promise<void> {
  // The order here is the order of the report. They are never started together, as they would
  // compete for the processor and distort each other's times.
  for (const bench of [
    benchStartUp,
    benchBridge,
    benchWordToScreen,
    benchLongChats,
    benchFindInChat,
    benchMemory,
    benchFullComposer,
    benchBrowserPanel,
    benchAgentInPages,
    benchSkillsSearch,
    benchTickedTools,
    benchExportedPage,
    benchLargeDraft,
    benchUnbrokenDraft,
    benchFoldedEvents,
    benchCanonicalJson,
    benchSpecRepair,
    benchShownSpec,
    benchSortedPages,
    benchShares,
    benchChatEdits,
    benchChatRows,
    benchLook,
    benchEngineEvents,
    benchEngineWorkspace,
    benchReadDocument,
    benchSortWorkbook,
    benchLongFrame,
  ]) {
    // The await serves both kinds of benchmark: benchChatRows returns its figures directly,
    // benchBridge a promise of them.
    for (const { name, ratio, spread } of await bench()) {
      // The spread is the full width of the middle half, so it is halved for the ± sign: 0.30
      // prints as ± 0.15. A name longer than 40 characters isn't cut, but pushes its numbers to
      // the right.
      console.log(`${name.padEnd(40)} ${ratio.toFixed(2).padStart(6)}  ± ${(spread / 2).toFixed(2)}`);
    }
  }
}
