import type { IncomingMessage, ServerResponse } from 'node:http';
import { answerCardPage } from '../payments/card-page';
import { answerApi, sendJson } from './api';
import { HttpError } from './errors';
import type { Faults } from './faults';
import { answerJoinPage } from './join-page';
import type { Media } from './media';
import { printError } from './print';
import type { Router } from './router';
import { answerStorefrontPage } from './storefront-page';
import type { WebFiles } from './web-files';

export interface Site {
  routes: Router;
  faults: Faults;
  media?: Media;
  web?: WebFiles;
}

/**
 * Application addresses and calls share names (`/settings/stores` is both), so the request decides: a browser that
 * opens a page gets the application, and the rest is a call where the interface has that family, else a file.
 */
export function answerRequest(request: IncomingMessage, response: ServerResponse, site: Site): void {
  // Whatever goes wrong with one request ends that request, and not the process.
  answer(request, response, site).catch((error: unknown) => {
    if (response.headersSent) return void response.destroy();
    if (error instanceof HttpError) return sendJson(response, error.status, error.body);
    printError(`${request.method} ${request.url} failed:`, error);
    sendJson(response, 500, { error: 'The server failed to answer this.', code: 'internal_error' });
  });
}

async function answer(request: IncomingMessage, response: ServerResponse, site: Site): Promise<void> {
  const path = (request.url ?? '/').split('?')[0] ?? '/';
  if ([answerCardPage, answerStorefrontPage, answerJoinPage].some((page) => page(path, response))) return;
  if (site.media?.answer(request, response, path)) return;
  // Whoever opens the server's health in a browser asks for that, and must not start the application beside it.
  const opensPage = path !== '/healthz' && (request.headers.accept?.includes('text/html') ?? false);
  if ((opensPage || !site.routes.hasFamily(path)) && site.web?.answer(request, response, path)) return;
  await answerApi(request, response, site);
}
