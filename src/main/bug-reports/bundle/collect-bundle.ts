/*
 * Gathers the log lines and facts for a report and hands them to the packer. The work is one
 * generator, driven either in awaited pieces or straight through, so both entry points follow the
 * same path. For each planned member it opens the files, reads them in portions, filters and
 * scrubs the lines and collects notes; facts come after the logs, and packing is last.
 */
import { scrubDeep } from '../../telemetry/scrub.ts';
import { type BundleKind, type BundleLimits, type BundleSource, type MemberPlan, membersOf } from './bundle-members.ts';
import { LogBody } from './log-body.ts';
import { closeFiles, openFiles, readLines, recordOf, scrubLines, timeOf } from './log-lines.ts';
import { type Bundle, type BundleMember, packBundle } from './pack-bundle.ts';
import { runAtOnce, runInPieces, type Steps } from './steps.ts';

const LIMITS: Readonly<Record<BundleKind, BundleLimits>> = {
  manual: { windowMs: 60 * 60 * 1000, archiveBytes: 50 * 1024 * 1024 },
  automatic: { windowMs: 15 * 60 * 1000, archiveBytes: 1024 * 1024 },
};

/** Packs what a report needs to be understood, with every text scrubbed; a file that can't be read has no lines. */
export function collectBundle(source: BundleSource): Promise<Bundle> {
  return runInPieces(bundleSteps(source));
}

/** The same before this returns, for a program that may not live much longer. */
export function collectBundleAtOnce(source: BundleSource): Bundle {
  return runAtOnce(bundleSteps(source));
}

function* bundleSteps(source: BundleSource): Steps<Bundle> {
  const { kind, now, secrets, facts, images = [] } = source;
  // Limits given by the source win field by field: passing archiveBytes alone keeps the window of
  // the kind.
  const { windowMs, archiveBytes } = { ...LIMITS[kind], ...source.limits };
  const windowStartMs = now - windowMs;
  const members: BundleMember[] = [];
  const omitted: string[] = [];
  let scrubHit = false;
  for (const plan of membersOf(source)) {
    const taken = yield* takeLines(plan, source, windowStartMs);
    members.push({ name: plan.name, body: taken.body });
    omitted.push(...taken.notes);
    scrubHit ||= taken.scrubHit;
  }
  if (facts) {
    const scrubbed = scrubDeep(facts, secrets);
    const body = new LogBody();
    body.append([JSON.stringify(scrubbed.value, null, 2)]);
    members.push({ name: 'facts.json', body, whole: true });
    scrubHit ||= scrubbed.hit;
  }
  const about = { kind, createdAtMs: now, windowStartMs, omitted, scrubHit };
  return yield* packBundle({ about, members, images }, archiveBytes);
}

interface TakenLines {
  readonly body: LogBody;
  readonly notes: readonly string[];
  readonly scrubHit: boolean;
}

function* takeLines(plan: MemberPlan, { kind, secrets }: BundleSource, windowStartMs: number): Steps<TakenLines> {
  const { files, takes = () => true, keeps = () => true, notes } = plan;
  const body = new LogBody();
  let dropped = 0;
  let scrubHit = false;
  const visit = (lines: readonly string[]) => {
    // The filters see the line before scrubbing, so a redaction can't change which lines are
    // chosen.
    const taken = lines
      .map((line) => ({ line, record: recordOf(line) }))
      .filter(({ line, record }) => (timeOf(line, record) ?? windowStartMs) >= windowStartMs && takes(record));
    const kept = taken.filter(({ record }) => keeps(record)).map(({ line }) => line);
    const scrubbed = scrubLines(kept, secrets);
    body.append(scrubbed.value);
    // Counts lines that passed the window and takes but failed keeps; lines outside the window or
    // refused by takes aren't in the number.
    dropped += taken.length - kept.length;
    scrubHit ||= scrubbed.hit;
  };

  const opened = openFiles(files ?? []);
  try {
    // An automatic bundle holds up the process: a log that ended before the window isn't worth that.
    const worthReading = opened.filter(({ modifiedMs }) => kind === 'manual' || modifiedMs >= windowStartMs);
    for (const file of worthReading) yield* readLines(file, visit);
  } finally {
    // Runs as well when a step throws, so the descriptors don't stay open.
    closeFiles(opened);
  }

  // The most specific reason wins: no files to look for, then none that could be opened, then
  // nothing left after filtering.
  const nothing =
    (files === null && notes.noFiles) || (files && opened.length === 0 && notes.unreadable) || notes.empty;
  return {
    body,
    notes: [...(body.lines === 0 ? [nothing] : []), ...(notes.always?.(dropped) ?? [])],
    scrubHit,
  };
}
