/*
 * Lists the changes of the open outlet that wait for a decision, one ReviewCard each. The viewer
 * from useSyncAccess drives all of it: the outlet keys and narrows the outbox query, the role
 * limits what a card offers, and one set of actions serves the whole list. Without an outlet the
 * query answers with an empty list and the screen asks for one to be selected.
 */
import { Loaded } from '@/components/data';
import { useOutboxData } from '@/components/data/use-outbox-data';
import { EmptyState } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { SettingsPage } from '@/components/settings/SettingsPage';
import { syncService } from '@/services/sync/outbox';
import { useSyncAccess } from '../use-sync-access';
import { SYNC_REVIEW_INTRO } from './explain';
import { ReviewCard } from './ReviewCard';
import { useReviewActions } from './use-review-actions';

/**
 * Serves both as the query's limit and as the test for more. A full 20 can't be told from the
 * first 20 of 21, so the hint says only that there may be more; with 19 it stays away.
 */
const AT_A_TIME = 20;

export function SyncReviewScreen() {
  const viewer = useSyncAccess();
  const { storeId, role } = viewer;
  const actions = useReviewActions(viewer);
  // The viewer's job, by which they may choose, is that of the open outlet.
  const review = useOutboxData(`review:${storeId}`, async () =>
    storeId ? syncService.listNeedsReview(AT_A_TIME, { storeId, visibility: 'store' }) : [],
  );
  // This early return has to stay below the hooks, since React needs them called in the same order
  // on each render.
  if (!storeId) {
    return (
      <SettingsPage title="Needs review" showsSync>
        <EmptyState icon="storefront-outline" title="Select an outlet first." />
      </SettingsPage>
    );
  }
  return (
    <SettingsPage title="Needs review" showsSync>
      <Loaded from={review} what="the changes to review">
        {(items) =>
          items.length === 0 ? (
            <EmptyState icon="checkmark-circle-outline" title="Nothing needs review" />
          ) : (
            <>
              <Hint variant="md">{SYNC_REVIEW_INTRO}</Hint>
              {items.map((item) => (
                <ReviewCard key={item.id} item={item} role={role} actions={actions} />
              ))}
              {items.length === AT_A_TIME ? <Hint>There may be more. They show once these are settled.</Hint> : null}
            </>
          )
        }
      </Loaded>
    </SettingsPage>
  );
}
