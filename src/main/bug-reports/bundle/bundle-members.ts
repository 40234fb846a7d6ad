import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { JsonObject } from '../../../contract/json-object.ts';
import type { BugReportImage } from '../../../shared/bug-report-submission.ts';
import { logFilesOldestFirst } from '../../log/log-files.ts';

/** Filed by the person, or by the program after a failure. */
export type BundleKind = 'manual' | 'automatic';

export interface BundleLimits {
  /** How far back the logs are taken. */
  readonly windowMs: number;
  readonly archiveBytes: number;
}

/** What a report's bundle is made of. */
export interface BundleSource {
  readonly kind: BundleKind;
  readonly now: number;
  readonly logsDir: string;
  /** The engine's own data of the account that reports. */
  readonly engineDataDir?: string | undefined;
  /** Whose lines are taken: everybody's when absent, nobody's own when null. */
  readonly account?: string | null | undefined;
  readonly wordDriverLog?: string | undefined;
  readonly secrets: readonly string[];
  readonly facts?: Readonly<Record<string, unknown>> | undefined;
  readonly images?: readonly BugReportImage[] | undefined;
  readonly limits?: Partial<BundleLimits> | undefined;
}

/** One log of a bundle: where its lines are found, and what is noted when there are none. */
export interface MemberPlan {
  readonly name: string;
  /** Null when this system or this moment has no such log. */
  readonly files: readonly string[] | null;
  /** Whether a line belongs to the report. */
  takes?(record: JsonObject | null): boolean;
  /** Of the lines that belong to it, which go in; the others are counted. */
  keeps?(record: JsonObject | null): boolean;
  readonly notes: {
    readonly noFiles?: string;
    readonly unreadable?: string;
    readonly empty: string;
    /** Noted in any case. */
    always?(dropped: number): readonly string[];
  };
}

export function membersOf({ kind, logsDir, engineDataDir, wordDriverLog, account }: BundleSource): MemberPlan[] {
  const isOfAccount = (record: JsonObject | null) =>
    account === undefined || (account === null ? record?.account === undefined : record?.account === account);
  const engineLog = { name: 'engine.log', files: logFilesOldestFirst({ dir: logsDir, group: 'engine' }) };
  const desktopLog: MemberPlan = {
    name: 'desktop.log',
    files: logFilesOldestFirst({ dir: logsDir }),
    takes: (record) => record?.account === undefined || isOfAccount(record),
    notes: { empty: 'desktop.log: пусто за окно' },
  };
  if (kind === 'automatic') {
    return [
      {
        ...engineLog,
        takes: isOfAccount,
        keeps: (record) => record?.stream === 'stdout' || record?.stream === 'stderr',
        notes: {
          empty: 'engine.log: вывода движка за окно нет',
          always: (dropped) => [
            'opencode: не входит в автоматический бандл',
            `engine: взят только помеченный вывод, остальное отсеяно (строк: ${dropped})`,
          ],
        },
      },
      desktopLog,
    ];
  }
  return [
    {
      name: 'opencode.log',
      files: engineDataDir === undefined ? null : logFilesIn(engineDataDir),
      notes: {
        noFiles: 'opencode: каталог движка не назван',
        empty: 'opencode.log: собственных логов движка нет',
      },
    },
    { ...engineLog, takes: isOfAccount, notes: { empty: 'engine.log: движок в этом окне не писал' } },
    desktopLog,
    {
      name: 'driver.log',
      files: wordDriverLog === undefined ? null : [wordDriverLog],
      notes: {
        noFiles: 'driver.log: надстройки Word на этой системе нет',
        unreadable: 'driver.log: файла журнала надстройки Word нет',
        empty: 'driver.log: надстройка Word за окно не писала',
      },
    },
  ];
}

/** Links are left out: the engine's folder must not lead a report to the person's other files. */
function logFilesIn(folder: string): string[] {
  try {
    const entries = readdirSync(folder, { withFileTypes: true });
    return entries
      .filter((entry) => entry.isFile() && entry.name.endsWith('.log'))
      .map(({ name }) => join(folder, name));
  } catch {
    return [];
  }
}
