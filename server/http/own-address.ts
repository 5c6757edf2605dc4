import type { IncomingMessage } from 'node:http';

/** The name by which the caller reached this server. A proxy that speaks HTTPS in its place tells so. */
export const ownAddress = ({ headers }: IncomingMessage): string =>
  `${/^https\b/i.test(String(headers['x-forwarded-proto'])) ? 'https' : 'http'}://${headers.host}`;
