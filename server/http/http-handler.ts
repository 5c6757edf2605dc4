import type { IncomingMessage, ServerResponse } from 'node:http';
import { answerApi } from './api';
import type { Faults } from './faults';
import type { Router } from './router';
import type { WebFiles } from './web-files';

export interface Site {
  routes: Router;
  faults: Faults;
  web?: WebFiles;
}

/**
 * Application addresses and calls share names (`/settings/stores` is both), so the request decides: a browser that
 * opens a page gets the application, and the rest is a call where the interface has that family, else a file.
 */
export function answerRequest(request: IncomingMessage, response: ServerResponse, site: Site): void {
  const path = (request.url ?? '/').split('?')[0] ?? '/';
  const opensPage = request.headers.accept?.includes('text/html') ?? false;
  if ((opensPage || !site.routes.hasFamily(path)) && site.web?.answer(request, response, path)) return;
  void answerApi(request, response, site);
}
