/*
 * Tries typed access values against the address in the form and turns the answer into words with a
 * tone. Each outcome is stored with a key of the address and the access settings it was asked for,
 * and is shown only while that key still matches.
 */
import { useState } from 'react';
import { callAdmin } from '../../organisation/call-admin.ts';
import {
  type AccessScheme,
  accessOf,
  CHECK_VALUES_MISSING,
  type CheckOutcome,
  checkWords,
  type SchemeField,
  type SchemeValues,
} from '../../wording/access-schemes.ts';

const VALUES_MISSING: CheckOutcome = { tone: 'bad', words: CHECK_VALUES_MISSING };

interface AccessTrial {
  readonly running: boolean;
  /** Only of what the fields and the address are now. */
  readonly outcome: CheckOutcome | null;
  readonly run: (values: SchemeValues) => void;
}

/** One request to the service with somebody's own values, which go nowhere else. */
export function useAccessTrial(scheme: AccessScheme, fields: readonly SchemeField[], typedUrl: string): AccessTrial {
  const [running, setRunning] = useState(false);
  const [latest, setLatest] = useState<{ readonly tried: string; readonly outcome: CheckOutcome } | null>(null);
  const url = typedUrl.trim();
  const personalAccess = accessOf(scheme, fields);
  // Compared as a string because `accessOf` is called anew on each render. Editing the address
  // hides the outcome; typing the old one back shows it again.
  const tried = JSON.stringify([url, personalAccess]);

  const ask = async (values: SchemeValues): Promise<CheckOutcome> => {
    const given = fields.map(({ id }) => [id, values.get(id)?.trim() ?? ''] as const);
    // One blank value is enough to stop here: nothing is sent, and `running` stays false.
    if (given.some(([, value]) => value === '')) return VALUES_MISSING;
    setRunning(true);
    const body = { transport: 'http', config: { url }, personalAccess, values: Object.fromEntries(given) };
    const result = await callAdmin('connectorPersonalCheck', { body });
    setRunning(false);
    if (result.ok) return checkWords(result.value);
    return result.code === 'invalid_values' ? VALUES_MISSING : { tone: 'bad', words: result.message };
  };

  return {
    running,
    outcome: !running && latest?.tried === tried ? latest.outcome : null,
    // `tried` is that of the render in which `run` was called, so an answer that comes after an
    // edit is filed under the old key.
    run: (values) => void ask(values).then((outcome) => setLatest({ tried, outcome })),
  };
}
