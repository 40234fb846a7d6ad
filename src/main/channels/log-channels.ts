/*
 * Writes log records sent by the page into the main process log, and reports a fatal failure when
 * a written record names `react` as its source.
 */
import { asJsonObject } from '../../contract/json-object.ts';
import type { App } from '../app.ts';
import { createLogger } from '../log/create-logger.ts';
import { recordFromRenderer } from '../log/renderer-record.ts';
import type { SendListeners } from './register-channels.ts';

export function logListeners(app: Pick<App, 'reportFatal'>): Pick<SendListeners, 'logRecord'> {
  const logger = createLogger('renderer');
  return {
    logRecord(payload: unknown) {
      // A falsy result ends the handling, so a payload that gave no record can't be reported as
      // fatal.
      const written = recordFromRenderer(payload, logger);
      // The page's error boundary: the interface was lost, whatever the page shows now.
      if (written && asJsonObject(asJsonObject(payload).fields).source === 'react') {
        app.reportFatal('react', new Error(written.message));
      }
    },
  };
}
