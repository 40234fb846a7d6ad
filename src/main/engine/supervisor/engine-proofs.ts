/*
 * Checks that the engine about to be used is the intended one: its configuration file, its
 * version, and the configuration that it reports itself. A proof returns nothing when it holds and
 * throws otherwise. The kind of error matters to the starter: `EngineUnusable` makes the state
 * fatal at once, while an ordinary error leads to another attempt within the limits.
 */
import { readFile } from 'node:fs/promises';
import { messageOf } from '../../../shared/message-of.ts';
import { describeMismatches } from '../configuration/config-mismatch.ts';
import { verifyEffectiveConfig } from '../configuration/verify-effective-config.ts';
import { verifyWrittenConfig } from '../configuration/verify-written-config.ts';
import type { EngineReply } from '../connection/engine-client.ts';
import { PINNED_OPENCODE_VERSION } from '../engine-version.ts';
import type { WrittenWorkspace } from './engine-workspace.ts';
import { EngineUnusable } from './start-failures.ts';
import type { SupervisorOptions } from './supervisor-options.ts';

// Each of these fails with `EngineUnusable` where the engine is not the one that was meant, or would not do what it was
// told.

/** Nobody has changed the configuration since it was written. */
export async function proveConfigFile(path: string, { config, secrets }: WrittenWorkspace): Promise<void> {
  const unreadable = 'Engine config file could not be read back before start';
  // A file that is missing or can't be read is as final as one with the wrong content, so the read
  // error is turned into `EngineUnusable` too.
  const text = await readFile(path, 'utf8').catch((error: unknown) => {
    throw new EngineUnusable(unreadable, `${unreadable}: ${messageOf(error)}`);
  });
  const mismatches = verifyWrittenConfig(text, config, secrets);
  if (mismatches.length === 0) return;
  const differences = mismatches.map(
    ({ key, expected, actual }) => `${key} should be ${expected} but the file has ${actual}`,
  );
  throw new EngineUnusable(
    'Engine config file on disk does not match the generated one',
    `The engine config on disk is not the one Orvanta wrote — ${differences.join('; ')}`,
  );
}

type VersionProofDeps = Pick<SupervisorOptions, 'binary' | 'pinnedVersion' | 'logger'>;

/**
 * The versions are compared as plain strings, so even a different patch number is a mismatch. With
 * the override active it is only logged, and the start goes on.
 */
export function proveVersion(
  version: string,
  { binary, pinnedVersion = PINNED_OPENCODE_VERSION, logger }: VersionProofDeps,
): void {
  if (version === pinnedVersion) return;
  if (!binary.overrideActive) {
    throw new EngineUnusable(
      'Engine version does not match the pinned one',
      `Engine version ${version} does not match the pinned ${pinnedVersion}`,
    );
  }
  logger.warn(
    `Engine version ${version} differs from the pinned ${pinnedVersion}; accepted because the development override is active`,
  );
}

/** Nothing on this machine was merged over the configuration; `answer` is the engine's own account of it. */
export function proveEffectiveConfig({ status, body }: EngineReply, { config, secrets }: WrittenWorkspace): void {
  // A plain error on purpose of the retry: a refused request says nothing about the configuration,
  // so the starter may try again.
  if (status !== 200) throw new Error(`Engine refused to report its effective configuration (${status})`);
  const mismatches = verifyEffectiveConfig(config, body, secrets);
  if (mismatches.length === 0) return;
  throw new EngineUnusable(
    'Engine effective configuration does not match the generated one',
    `Engine is running a configuration Orvanta did not write — ${describeMismatches(mismatches)}`,
  );
}
