import type { AttemptLimit } from './auth/attempt-limit';
import type { OneTimeCodes, SentMessage } from './auth/one-time-codes';
import type { Tokens } from './auth/tokens';
import type { Release } from './calls/releases';
import type { Store } from './data/store';
import type { FiscalAuthority } from './fiscal/authority';
import type { Media } from './http/media';
import type { Refusals } from './sync/refusals';

/** What the calls work with. */
export interface Services {
  store: Store;
  tokens: Tokens;
  attempts: AttemptLimit;
  codes: OneTimeCodes;
  /** What would go out by SMS or email. */
  deliver: (message: SentMessage) => void;
  media: Media;
  refusals: Refusals;
  /** By its socket, which device has a line open, and to which outlet. */
  connected: Map<string, { storeId: string; deviceId: string }>;
  fiscal: FiscalAuthority;
  release: Release;
  /** A test may lower them. */
  limits: { salesInSnapshot: number };
  now: () => Date;
}
