import { formatAssignmentDate } from '@/lib/rep-books/assignment';
import { filledText, type ServerRow } from '@/lib/values/server-row';

/** A sales rep's wish to have a customer deleted, as the server lists it. */
export type CustomerDeleteRecommendation = ServerRow;

export const RECOMMENDED_DELETES_TITLE = 'Recommended for delete';
export const RECOMMENDED_DELETES_DISMISS_LABEL = 'Keep';
export const RECOMMENDED_DELETES_DELETE_LABEL = 'Delete';

export const recommendedDeletesCustomerName = (wish: CustomerDeleteRecommendation): string =>
  filledText(wish.customer_name) ?? 'Customer';

export const recommendedDeletesReason = (wish: CustomerDeleteRecommendation): string => filledText(wish.reason) ?? '';

export const recommendedDeletesSalesRepName = (wish: CustomerDeleteRecommendation): string =>
  filledText(wish.recommended_by_name) ?? 'Sales Rep';

export const formatRecommendedDeletesWhen = (createdAt: unknown): string =>
  formatAssignmentDate(filledText(createdAt)).replace('Just now', 'Today');

export const recommendedDeletesRowSubtitle = (wish: CustomerDeleteRecommendation): string =>
  [recommendedDeletesSalesRepName(wish), formatRecommendedDeletesWhen(wish.created_at)].filter(Boolean).join(' · ');

export const recommendedDeletesStatusBadgeTone = () => 'warning' as const;
