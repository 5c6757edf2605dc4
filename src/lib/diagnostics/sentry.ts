/** All that is used of the kit for error reports. `metro.config.cjs` leaves the rest of its packages out of a build. */
export {
  addBreadcrumb,
  breadcrumbsIntegration,
  captureException,
  getClient,
  init,
  makeFetchTransport,
  setTag,
} from '@sentry/browser';
export { makeOfflineTransport, parseEnvelope, serializeEnvelope } from '@sentry/core';
