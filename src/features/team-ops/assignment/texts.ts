import { type AssignmentMode, coveringChipLabel, summaryTypeLabel } from '@/lib/rep-books/assignment';

interface ModeChip {
  key: AssignmentMode;
  label: string;
  desc: string;
}

export const ASSIGNMENT_TITLE = 'Assignment';
export const ASSIGNMENT_DENIED_COPY = 'Moving customers needs the Sales Reps manage permission.';

export const ASSIGNMENT_MODE_CHIPS: readonly ModeChip[] = [
  { key: 'temp', label: summaryTypeLabel('temp'), desc: 'Somebody stands in. The customers stay in their rep’s book.' },
  { key: 'perm', label: summaryTypeLabel('perm'), desc: 'The customers change hands, and covers on them end.' },
];

export const ASSIGNMENT_SETTINGS_TITLE = 'How they move';
export const ASSIGNMENT_CHECKLIST_TITLE = 'Customers';
export const ASSIGNMENT_EMPTY_CUSTOMERS = 'No customers here.';
export const ASSIGNMENT_COVERS_HINT = 'A cover lasts until somebody ends it';
export const ASSIGNMENT_EMPTY_COVERS = 'Nobody is being covered.';
export const ASSIGNMENT_HISTORY_HINT = 'Of the customers that changed last';
export const ASSIGNMENT_EMPTY_HISTORY = 'No customer has changed hands yet.';

export const assignmentContinueLabel = (count: number): string =>
  count > 0 ? `Continue with ${count} ${count === 1 ? 'customer' : 'customers'}` : 'Select customers to continue';

export function assignmentMetaTitle(kind: 'covers' | 'history', count: number): string {
  if (kind === 'covers') return count === 1 ? '1 open cover' : `${count} open covers`;
  return count === 1 ? '1 transfer' : `${count} transfers`;
}

export const assignmentCoverSubtitle = (cover: { ownerName: string; coverRepName: string }): string =>
  `${cover.coverRepName} for ${cover.ownerName}`;

export const assignmentCustomerCoverBadge = coveringChipLabel;
