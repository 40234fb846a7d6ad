import type { Logger } from '../../log/logger.ts';
import type { Route } from './loopback-endpoint.ts';

/** The hub's route, noting each answer that was cut off: an open event stream ends that way, any other answer shouldn't. */
export function watchHubStreams(hub: Route, log: Logger | undefined): Route {
  return {
    handle(request, response) {
      const { method } = request;
      const arrivedMs = performance.now();
      response.once('close', () => {
        if (response.writableFinished) return;
        const fields = { method, ms: Math.round(performance.now() - arrivedMs), headersSent: response.headersSent };
        if (method === 'GET') log?.info('Loopback hub stream closed', fields);
        else log?.warn('Loopback hub connection closed before the answer', fields);
      });
      return hub.handle(request, response);
    },
  };
}
