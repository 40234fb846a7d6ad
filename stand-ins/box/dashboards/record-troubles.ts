/*
 * Makes the record routes of dashboards misbehave in a way that a text names, such as a busy
 * server or a broken connection. A trouble pairs a sentence to be told with faults by route;
 * `bring` picks one by its word, takes back the faults set before and sets the new ones through
 * `fail`. What `fail` returned is the one state kept between calls, so the troubles of one
 * instance replace each other and do not add up.
 */
import type { ArtifactDatasetSnapshotsView } from '../../../src/contract/artifacts.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Fault, FaultSwitch } from '../fault-switch.ts';

/**
 * The routes below repeat the keys under which recordRoutes registers its handlers; a path changed
 * there has to change here too.
 */
const VERSION = `/${WIRE_VERSION}/artifacts/{artifactId}/versions/{n}`;
const RECORDS = `POST ${VERSION}/records`;
const WORKBOOK = `POST ${VERSION}/records/xlsx`;
const DATASETS = `GET ${VERSION}/datasets`;
const DATASET = `GET ${VERSION}/datasets/{datasetId}`;
const RECIPE = `GET ${VERSION}/recipe`;

const refused = (status: number, error: string): Fault => ({ status, body: { error } });
/**
 * A fault need not be an error status: here the answer succeeds, and its body carries the trouble.
 */
const listed = (body: ArtifactDatasetSnapshotsView): Fault => ({ status: 200, body });
/**
 * Stands in the list alone, with a size of 1 GiB; no such table exists.
 */
const HUGE = { id: 'huge', version: 1, title: 'Большая таблица', columns: [], sizeBytes: 1024 ** 3 };

interface Trouble {
  readonly told: string;
  readonly faults: Readonly<Record<string, Fault>>;
}

/** What the records of dashboards meet, by how the word for it begins. */
const TROUBLES: Readonly<Record<string, Trouble>> = {
  занят: {
    told: 'Сервер теперь занят, когда у него просят записи.',
    faults: Object.fromEntries([RECORDS, WORKBOOK, DATASETS, DATASET].map((route) => [route, refused(429, 'busy')])),
  },
  'слишком велик': {
    told: 'Записей теперь слишком много для одного файла.',
    faults: {
      [WORKBOOK]: refused(422, 'too_many_records'),
      [DATASETS]: listed({ rowsAllowed: true, datasets: [HUGE] }),
    },
  },
  запрещ: {
    told: 'Выгрузка записей теперь запрещена администратором.',
    faults: {
      [WORKBOOK]: refused(403, 'forbidden_by_admin'),
      [DATASETS]: listed({ rowsAllowed: false, deniedBy: 'admin', datasets: [] }),
      [DATASET]: refused(403, 'rows_not_allowed'),
    },
  },
  недоступ: {
    told: 'Связь теперь обрывается, когда у сервера просят записи.',
    faults: Object.fromEntries([RECORDS, WORKBOOK, DATASETS, DATASET, RECIPE].map((route) => [route, 'break'])),
  },
  'в порядке': { told: 'Записи снова в порядке.', faults: {} },
};
/**
 * Some are stems, so that different endings match: "запрещ" is found in both "запрещён" and
 * "запрещена". They must be lower case, because the text is lowered before the search.
 */
export const TROUBLE_WORDS = Object.keys(TROUBLES);

export interface RecordTroubles {
  /** Brings the trouble that a text names, in place of the one before, and tells what has changed. */
  bring(text: string): string;
}

export function createRecordTroubles({ fail }: Pick<FaultSwitch, 'fail'>): RecordTroubles {
  let mends: readonly (() => void)[] = [];
  return {
    bring(text) {
      // The first word found in the order of TROUBLES wins. A text that names none of them ends
      // the present trouble.
      const word = TROUBLE_WORDS.find((known) => text.toLowerCase().includes(known)) ?? 'в порядке';
      const { told, faults } = TROUBLES[word]!;
      // Without this, faults would linger on routes that the new trouble leaves alone: after
      // "занят", "слишком велик" would still have the records page answer 429.
      for (const mend of mends) mend();
      mends = Object.entries(faults).map(([route, fault]) => fail(route, fault));
      return told;
    },
  };
}
