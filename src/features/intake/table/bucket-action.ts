/*
 * Picks the main button for the pile that the filter shows. Each case pairs a list of ids from
 * actions with the handler that works on them and the texts for their count. Filters without such
 * an action, and piles with no fitting ids, give null, so the caller has to allow for no button.
 */
import type { BucketActions } from '@/lib/intake/buckets';
import type { BulkProductRow } from '@/lib/intake/row';
import type { SheetFilter } from '@/lib/intake/sheet';
import { countOf } from '@/lib/text/count';

/**
 * The ids are bound into run when the action is built, so it has to be computed again after the
 * rows change.
 */
export interface BucketAction {
  title: string;
  /** For phones. */
  short?: string;
  label: string;
  disabled?: boolean;
  run(): void;
}

type Handler = (ids: readonly string[]) => void;

/**
 * The handlers are called as plain functions and must not depend on their this value.
 */
export interface BucketActionHost {
  filter: SheetFilter;
  actions: Pick<BucketActions, 'units' | 'ai' | 'price' | 'removeCopies' | 'removeMatched' | 'retry' | 'photos'>;
  captureOnline: boolean;
  rows: readonly BulkProductRow[];
  /** In per cent. */
  margin: string;
  saveError: string;
  queueing: boolean;
  canReadMedia: boolean;
  applyUnits: Handler;
  suggestWithAi: Handler;
  applyMargin: Handler;
  removeCopies: Handler;
  removeMatched: Handler;
  askRetry: Handler;
  processPhotos: Handler;
}

/** The one thing that helps most rows of a pile at once; none where each needs its own. */
export function computeBucketAction(host: BucketActionHost): BucketAction | null {
  const { actions, margin } = host;
  // The count in the texts is the number of ids handed to run, so the button can't promise more
  // than it does. With three ids under 'price' and a margin of 25 the title is “Fill 3 at 25%”.
  const offer = (ids: readonly string[], run: Handler, texts: (count: number) => Omit<BucketAction, 'run'>) =>
    ids.length ? { ...texts(ids.length), run: () => run(ids) } : null;
  switch (host.filter) {
    case 'units':
      return offer(actions.units, host.applyUnits, (n) => ({
        title: `Apply ${n}`,
        label: `Apply the units on ${countOf(n, 'product')}`,
      }));
    // Needs captureOnline. One row with a pending AI answer disables the button for the whole
    // pile, so a second request can't start from it meanwhile.
    case 'pack':
      return host.captureOnline
        ? offer(actions.ai, host.suggestWithAi, (n) => ({
            title: `Check ${n} with AI`,
            short: `AI · ${n}`,
            label: `Check ${n} pack sizes with AI`,
            disabled: host.rows.some(({ packaging }) => packaging?.ai === 'pending'),
          }))
        : null;
    case 'price':
      return offer(actions.price, host.applyMargin, (n) => ({
        title: `Fill ${n} at ${margin}%`,
        short: `Fill ${n}`,
        label: `Fill ${n} blank selling prices at ${margin}% gross margin`,
      }));
    case 'duplicate':
      return offer(actions.removeCopies, host.removeCopies, (n) => ({
        title: `Remove ${n} copies`,
        short: `Remove ${n}`,
        label: `Remove ${n} copies`,
      }));
    case 'catalog':
      return offer(actions.removeMatched, host.removeMatched, (n) => ({
        title: `Remove ${n}`,
        label: `Remove ${n} rows already in your catalog`,
      }));
    // A draft that can't be saved holds back the retry here, as it does in the footer.
    case 'failed':
      return offer(actions.retry, host.askRetry, (n) => ({
        title: `Retry ${n}`,
        label: `Retry ${n} rows that failed to import`,
        disabled: Boolean(host.saveError),
      }));
    case 'photos':
      return host.canReadMedia
        ? offer(actions.photos, host.processPhotos, (n) => ({
            title: `Process ${n}`,
            label: `Process photos for ${countOf(n, 'product')}`,
            disabled: host.queueing,
          }))
        : null;
    default:
      return null;
  }
}
