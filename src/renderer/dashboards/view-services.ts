import { type ComponentType, createContext, type ReactNode } from 'react';
import type {
  ArtifactDatasetOrigin,
  ArtifactDatasetParts,
  ArtifactRecipeView,
  ArtifactRecords,
  ArtifactRecordsView,
} from '../../contract/artifacts.ts';
import type { ArtifactAttempt } from '../../dashboard-spec/artifact-receipt.ts';
import type { Cell } from '../../dashboard-spec/slices/slice-results.ts';
import type { RecordsSaveOutcome } from '../../shared/dashboard-requests.ts';
import type { Result } from '../../shared/result.ts';
import type { ChartPoint } from './charts/picked-points.ts';

// What the place around a dashboard offers to its views. Outside the application there is nothing of it.

/** The views stand on paper. */
export const PrintContext = createContext(false);

/** The reader can sort, zoom and pick. */
export const ControlsContext = createContext(true);

/** Points the chat at a block, or at one point of its chart. */
export type PointChatAt = (blockId: string, point?: ChartPoint) => void;
export const ArtifactChatContext = createContext<PointChatAt | null>(null);

/** How the numbers were obtained: by the grade of each block, or by the origin of its dataset. */
export type NumberOrigin =
  | { readonly kind: 'grades' }
  | { readonly kind: 'datasets'; readonly origins: Readonly<Record<string, ArtifactDatasetOrigin>> };
export const NumberOriginContext = createContext<NumberOrigin | null>(null);

/** Of tables that were put together from several files, by the dataset's id. */
export const DatasetPartsContext = createContext<Readonly<Record<string, ArtifactDatasetParts>>>({});

/** What was refused before the shown version. */
export const BuildAttemptsContext = createContext<readonly ArtifactAttempt[]>([]);

/** Open what a source names. */
export interface SourceOpeners {
  readonly Link: ComponentType<{ readonly href: string; readonly children: ReactNode }>;
  /** By its name in the person's library. */
  readonly openFile: (name: string) => void;
  readonly openMessage: (id: string) => void;
}
export const SourceOpenersContext = createContext<SourceOpeners | null>(null);

/** Cells of one row, by the ids of their columns. */
export type PointRecord = Readonly<Record<string, Cell>>;

export interface RecordsOrder {
  readonly column: string;
  readonly direction: 'asc' | 'desc';
}

export interface RecordsPageQuery {
  readonly offset: number;
  readonly limit: number;
  readonly sort: RecordsOrder | null;
  /** Names the list on the screen: its newer page withdraws the older one. */
  readonly list?: string;
}

/** The records behind a block or a slice, and how they came about. */
export interface RecordsService {
  /** Absent means available. */
  readonly availability?: ArtifactRecords | undefined;
  readonly offline?: boolean | undefined;
  page(target: string, points: readonly PointRecord[], query: RecordsPageQuery): Promise<Result<ArtifactRecordsView>>;
  recipe(target: string): Promise<Result<ArtifactRecipeView>>;
  /** As a workbook. */
  save(
    target: string,
    points: readonly PointRecord[],
    arrangement: { readonly sort: RecordsOrder | null },
    title: string,
  ): Promise<RecordsSaveOutcome>;
  /** Tells it over whatever is on the screen. */
  announce(news: RecordsNews): void;
}

export interface RecordsNews {
  readonly title: string;
  readonly description: string;
  readonly variant: 'default' | 'destructive';
}
export const RecordsServiceContext = createContext<RecordsService | null>(null);
