/*
 * Builds what a review card shows from three sources: the story with its ways out, the badge and
 * title, and for customers a description of the differing fields. The title is made first because
 * the story's sentence begins with it. For customers the field description may then replace that
 * sentence; other records keep the story as it is.
 */
import type { ReviewItem } from '@/services/sync/outbox';
import { describeCustomerChange } from './customer-change';
import { type Story, storyOf } from './story';
import { entityTypeLabel, subtitleOf, titleOf } from './title';

export type { ReviewChoice } from './story';

export const SYNC_REVIEW_INTRO =
  'Sometimes the same thing is changed on two phones. We fix most of those for you. These ones need you to choose.';

export interface ReviewExplanation extends Story {
  badge: string;
  title: string;
  subtitle: string | null;
  details: string | null;
}

const FIELD_WORK = ['agent_visits', 'agent_visit_activities', 'agent_duty_sessions'];

/** What became of a change says more than which fields it touched. */
const SAYS_MORE = /already saved|not have permission|cannot delete customers|did not save online|already returned/i;

export function explainSyncReviewItem(item: ReviewItem): ReviewExplanation {
  const [badge, title] = [entityTypeLabel(item.entityType), titleOf(item)];
  // A title such as “This product” already reads as the start of a sentence; a name is put in
  // quotes. Field work goes by its kind instead of its title.
  const quoted = title.startsWith('This ') ? title : `“${title}”`;
  const story = storyOf(item, FIELD_WORK.includes(item.entityType) ? `This ${badge.toLowerCase()}` : quoted);
  if (item.entityType !== 'customers') return { ...story, badge, title, subtitle: subtitleOf(item), details: null };

  const { headline, specific, details, subtitle } = describeCustomerChange(item);
  // The customer headline takes over unless the story already tells an outcome. A headline that
  // isn't specific gets in only over a generic story, and a null one leaves the story's sentence.
  // SAYS_MORE matches the wording in story.ts, so a sentence reworded there can lose its
  // protection here.
  const takesHeadline = !SAYS_MORE.test(story.whatHappened) && (specific || story.kind === 'generic');
  return { ...story, badge, title, subtitle, details, whatHappened: (takesHeadline && headline) || story.whatHappened };
}
