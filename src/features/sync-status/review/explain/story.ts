/*
 * Sorts a stopped change into a kind, with a sentence on what happened and the ways out that
 * remain. storyOf tests the entity type, the error text, the retry reason and the saved copy case
 * by case, and the first match returns. One item can meet several cases, so their order is part of
 * the rule. The inner builder leaves both ways open, and a case passes only what departs from
 * that.
 */
import { isRefusedMoneyCreate, saysAlreadySaved } from '@/db/outbox-sql';
import { CHEQUE_TAKEN_TWICE_ADVICE, DUPLICATE_CHEQUE_MESSAGE } from '@/lib/receivables/cheque-details';
import { isCustomerMergedReview, isCustomerRemovalPayload } from '@/lib/sync/review/customer-merge';
import type { ReviewItem } from '@/services/sync/outbox';
import { addsRecord, isNeverDiscarded } from '@/services/sync/outbox/wording/upload-rules';

export interface ReviewChoice {
  label: string;
  hint: string;
}

/** What happened to a change, and the ways out. */
export interface Story {
  kind: 'two_versions' | 'generic' | 'already_saved' | 'not_saved' | 'not_allowed' | 'merged';
  whatHappened: string;
  keepDevice: ReviewChoice;
  keepServer: ReviewChoice;
  hideKeepDevice: boolean;
  hideKeepServer: boolean;
}

const KEEP_DEVICE = { label: 'Keep this phone’s version', hint: 'It is sent again and replaces the saved one.' };
const KEEP_SAVED = { label: 'Keep the saved version', hint: 'This phone’s change is dropped.' };
const KEEP_ONLINE = { label: 'Keep online', hint: 'The record online counts. This phone stops sending its own.' };
const GIVE_UP = { label: 'Don’t send it', hint: 'Online stays as it is, without this change.' };

/** The cases are read from the top. `subject` names the record as a sentence begins. */
export function storyOf(item: ReviewItem, subject: string): Story {
  const { entityType, operation, lastError, retryPolicyReason, serverSnapshot } = item;
  // A missing error matches none of the patterns.
  const says = (words: RegExp) => words.test(lastError ?? '');
  const isMoney = isNeverDiscarded(entityType);
  // The case's own ways are spread last so that they win over the defaults. For money the server
  // choice speaks of the online record counting, not of a change being dropped.
  const story = (kind: Story['kind'], whatHappened: string, ways: Partial<Story> = {}): Story => ({
    kind,
    whatHappened,
    keepDevice: KEEP_DEVICE,
    keepServer: isMoney ? KEEP_ONLINE : KEEP_SAVED,
    hideKeepDevice: false,
    hideKeepServer: false,
    ...ways,
  });
  const onlyOnline = { hideKeepDevice: true };
  const onlyRetry = { hideKeepDevice: true, hideKeepServer: true };
  // A snapshot shows that a copy exists online, so an operation that adds a record no longer
  // counts as new.
  const isNew = addsRecord(item) && !serverSnapshot;

  // Has to come before the snapshot test, or a merged customer with a saved copy would be offered
  // as two versions to choose between.
  if (entityType === 'customers' && isCustomerMergedReview(lastError)) {
    return story('merged', `${subject} was already saved online, and the two were made one customer.`, onlyOnline);
  }
  // Money that only this phone knows of is never given up: "keep online" would keep nothing.
  if (lastError?.includes(DUPLICATE_CHEQUE_MESSAGE)) return story('not_saved', CHEQUE_TAKEN_TWICE_ADVICE, onlyRetry);
  // What this accepts leaves without a server choice. Further down, the conflict case could offer
  // one.
  if (isRefusedMoneyCreate(entityType, operation, { lastError, retryPolicyReason, hasServerCopy: !!serverSnapshot })) {
    return story('not_saved', `${subject} did not save online. It is kept on this phone until it does.`, onlyRetry);
  }
  // One of the three signs is enough. A snapshot alone decides it, so an update refused for lack
  // of permission is still told as two versions when a saved copy is at hand.
  if (serverSnapshot || retryPolicyReason === 'version_conflict' || says(/version conflict|newer version/i)) {
    return story('two_versions', `${subject} was changed on this phone and somewhere else too.`);
  }
  if (says(/already returned|over_return/i)) {
    return story('already_saved', 'These goods were already returned, so this was not saved again.', onlyOnline);
  }
  if (saysAlreadySaved(lastError)) return story('already_saved', `${subject} is already saved online.`, onlyOnline);
  // Errors that say the record is already saved have returned above. This has to precede the
  // permission case, which offers to give the change up: a new cash_ups row with “Permission
  // denied” must end here at the latest, with retry as its only way.
  if (isMoney && isNew) {
    return story('not_saved', `${subject} did not save online. It is kept on this phone until it does.`, onlyRetry);
  }
  if (says(/permission|not allowed|may not/i)) {
    const isRemoval = entityType === 'customers' && isCustomerRemovalPayload(operation, item.localPayload);
    const text = isRemoval
      ? 'You cannot delete customers, so this one stays online.'
      : 'Whoever made this change does not have permission to, so it was not saved online. An owner or manager can retry it here.';
    // The choice is still the server side; only its words change, because here it means that the
    // change isn't sent.
    return story('not_allowed', text, { ...onlyOnline, keepServer: GIVE_UP });
  }
  if (isNew) return story('not_saved', `${subject} did not save online.`, { ...onlyOnline, keepServer: GIVE_UP });
  // What is left is a change to an existing record, with no saved copy at hand and an error that
  // no case recognises. Both ways stay open.
  return story('generic', `${subject} has a change on this phone that online has not accepted.`);
}
