// What the server found when it held an outlet's records against each other, in the words that people read.

export const REVIEW_AREAS = ['stock', 'customers', 'money', 'devices', 'sales', 'data'] as const;
export type ReviewArea = (typeof REVIEW_AREAS)[number];

/**
 * "explained" and "corrected" both settle a difference outside the area "devices", until the
 * records change. An issue of kind "unknown" there stays open whatever its status.
 */
export type ReviewStatus = 'unresolved' | 'explained' | 'corrected';
export const REVIEW_STATUS_LABELS: Readonly<Record<ReviewStatus, string>> = {
  unresolved: 'Still open',
  explained: 'Noted',
  corrected: 'Fixed',
};

export interface ReconciliationIssue {
  key: string;
  area: ReviewArea;
  /** "unknown" is a check that couldn't be made whole. */
  kind: 'difference' | 'unknown';
  /**
   * Also works as a key: `HEADLINES` and the cards compare it letter for letter, so a title that
   * is worded differently gets the general texts.
   */
  title: string;
  /**
   * For many titles the part before the first colon is what the issue is about, as "Soap" in
   * "Soap: two fewer.", and becomes the headline.
   */
  detail: string;
  href?: string;
  /** Goods for the area "stock", else minor units. */
  difference: number | null;
  evidence: readonly { id?: unknown; customerId?: unknown; at?: unknown }[];
  /** `changed`: the records have moved on since. */
  review?: { status: string; reason: string; changed: boolean; at: string };
}

export interface ReconciliationDevice {
  id: string;
  label: string;
  state: string;
  lastContact: string | null;
  reportedAt: string | null;
  pending: number | null;
  failed: number | null;
  scope: string;
}

export interface ReconciliationReport {
  storeId: string;
  revision: unknown;
  canReview: boolean;
  range: { from: string; to: string; timezone: string };
  scope: string;
  changedSinceReview: boolean;
  issues: readonly ReconciliationIssue[];
  devices: readonly ReconciliationDevice[];
  /** What the checks were made on, as far as one may see it. */
  records?: {
    sales: { count: number; totalCents: number };
    money?: { counts: number; expectedCents: number; countedCents: number };
    stock?: readonly { id: string; name: string; change: number; at: string | null }[];
  };
}

export const DEVICE_ISSUE_DISMISS_MS = 30 * 60_000;
/**
 * `deviceIssueDismissed` doesn't look at this text. It goes by the status and the time of the
 * review.
 */
export const DEVICE_ISSUE_DISMISS_REASON = 'Dismissed for now';
export const CASH_RECORDED_PLAIN =
  'This is the cash written down: cash sales, and cash counted and given to the manager.';
/**
 * Issues with this title make no card: `openIssues` leaves them out. They still have a headline
 * for where they are shown by themselves.
 */
const CUSTODY_TITLE = 'Cash custody is not fully documented';
const UPLOADS_WAITING_TITLE = 'Device has uploads waiting';
const NOT_COUNTED_TITLE = 'Physical stock not checked';

/** A phone that somebody has looked at is left in peace for half an hour. */
export function deviceIssueDismissed({ area, review }: ReconciliationIssue, now = Date.now()): boolean {
  // Only "explained" hides a phone. "corrected" doesn't, and `isSettled` passes over devices, so
  // such an issue stays open.
  if (area !== 'devices' || review?.status !== 'explained' || review.changed) return false;
  // A time that can't be read gives NaN, which fails both comparisons, so the phone is shown.
  // Without the lower bound, a review stamped an hour ahead would hide it for 90 minutes.
  const age = now - Date.parse(review.at);
  return age >= 0 && age < DEVICE_ISSUE_DISMISS_MS;
}

/**
 * A function where the line depends on what the detail says.
 */
type Line = string | ((detail: string) => string);
/** A title of its own, where the detail doesn't begin with what it is about, and the line. */
const HEADLINES = new Map<string, readonly [title: string | null, line: Line]>([
  [NOT_COUNTED_TITLE, [null, 'Not counted yet']],
  ['Physical count differs from recorded stock', [null, 'The count does not match']],
  ['Stock movement history is incomplete', [null, 'The records do not add up']],
  ['Recorded stock does not cover sales', [null, 'Sold more than the records show']],
  [
    'Device information is incomplete',
    [null, (detail) => (detail.startsWith('No relevant') ? 'No phone has checked in' : 'No update from this phone')],
  ],
  [UPLOADS_WAITING_TITLE, [null, 'Sales are still on this phone']],
  [CUSTODY_TITLE, ['Cash in hand', 'Not confirmed yet']],
  ['Cash count differs from expected', ['Cash count', 'The cash counted does not match']],
  ['Customer balance needs checking', [null, 'The balance does not match']],
  ['Payment timing is incomplete', ['A payment', 'The date is missing']],
  ['A sale arrived after this period', ['A sale', 'It came in late']],
  ['A saved reference has no matching sale', ['A receipt', 'The sale is missing']],
  ['Source history is incomplete', ['Records', 'Some records are missing']],
]);

/**
 * A sentence of 90 characters stays whole. One of 91 is cut to 87 and an ellipsis, 88 in all.
 */
const LONGEST_LINE = 90;

/**
 * A known title gets its short texts from `HEADLINES`. Another keeps its title and takes the first
 * sentence of the detail as its line, so a new check of the server can be shown without an entry
 * here.
 */
export function issueHeadline({ title, detail }: Pick<ReconciliationIssue, 'title' | 'detail'>): {
  title: string;
  line: string;
} {
  const known = HEADLINES.get(title);
  if (!known) {
    const sentence = (detail.split('.')[0] ?? '').trim();
    return { title, line: sentence.length > LONGEST_LINE ? `${sentence.slice(0, LONGEST_LINE - 3)}…` : sentence };
  }
  const [own, line] = known;
  // A title of its own goes first, then the detail up to its colon. A detail without a colon is
  // taken whole, and an empty one leaves the issue's title.
  return {
    title: own ?? ((detail.split(':')[0] ?? '').trim() || title),
    line: typeof line === 'string' ? line : line(detail),
  };
}

/** The paragraph of an issue: what was found, about whom or what. */
export function plainIssueText({ title, detail }: Pick<ReconciliationIssue, 'title' | 'detail'>): string {
  // Empty only if the detail is blank and the title has no entry in `HEADLINES`, since the line
  // then comes from the same blank detail.
  const said = detail.trim();
  return said || issueHeadline({ title, detail }).line;
}

/** "2024-05-01 10:11:12 UTC" */
export const plainTime = (iso: string | null | undefined): string =>
  iso ? iso.replace('T', ' ').replace(/\.\d+Z$/, ' UTC') : 'Unknown';

/**
 * 0 takes the plural.
 */
const counted = (count: number, one: string, many: string) => (count === 1 ? `1 ${one}` : `${count} ${many}`);

/**
 * `count` is the length of `issues`, while `line` may speak of only some of them.
 */
export interface ReviewCard {
  id: ReviewArea;
  label: string;
  count: number;
  line: string;
  issues: readonly ReconciliationIssue[];
}

/** Somebody has said what became of the difference, and it is still the same one. */
const isSettled = ({ area, kind, review }: ReconciliationIssue): boolean =>
  area !== 'devices' &&
  kind === 'difference' &&
  !review?.changed &&
  ['explained', 'corrected'].includes(review?.status ?? '');

/** The issues of an area that still need somebody. */
const openIssues = (issues: readonly ReconciliationIssue[], now = Date.now()): ReconciliationIssue[] =>
  issues.filter((issue) => issue.title !== CUSTODY_TITLE && !isSettled(issue) && !deviceIssueDismissed(issue, now));

/**
 * Cards come in the order of `REVIEW_AREAS`, and an area with nothing open has none. The same
 * `now` serves for all issues, so they are measured against one moment.
 */
export function reconciliationCards(all: readonly ReconciliationIssue[], now = Date.now()): ReviewCard[] {
  const open = openIssues(all, now);
  return REVIEW_AREAS.flatMap((area) => {
    const issues = open.filter((issue) => issue.area === area);
    // The texts are asked for only with at least one issue, which the `every` and the comparisons
    // in `CARD_TEXTS` count on: an empty list would pass as all uncounted, or as all waiting.
    return issues.length > 0 ? [{ id: area, count: issues.length, issues, ...CARD_TEXTS[area](issues) }] : [];
  });
}

type CardTexts = (issues: readonly ReconciliationIssue[]) => { label: string; line: string };

const CARD_TEXTS: Readonly<Record<ReviewArea, CardTexts>> = {
  // One issue of another kind changes the wording for all: two items not counted and one mismatch
  // give "3 counts need a look".
  stock: (issues) => ({
    label: 'Stock',
    line: issues.every(({ title }) => title === NOT_COUNTED_TITLE)
      ? counted(issues.length, 'item not counted', 'items not counted')
      : counted(issues.length, 'count needs a look', 'counts need a look'),
  }),
  customers: ({ length }) => ({
    label: 'Customers',
    line: counted(length, 'balance does not match', 'balances do not match'),
  }),
  // The line names only the differences where there are any. With one difference and one check
  // that couldn't be made whole, the card counts 2 and its line speaks of one.
  money: (issues) => {
    const differences = issues.filter(({ kind }) => kind === 'difference').length;
    if (differences === 0)
      return { label: 'Cash', line: counted(issues.length, 'cash count to check', 'cash counts to check') };
    return {
      label: 'Cash',
      line: differences === 1 ? 'The cash counted does not match' : `${differences} cash counts do not match`,
    };
  },
  // Each issue counts as a phone. Two with uploads waiting and one without news fit neither of the
  // first two texts and give "3 phones need a look".
  devices: (issues) => {
    const waiting = issues.filter(({ title }) => title === UPLOADS_WAITING_TITLE).length;
    const phones = counted(issues.length, 'phone', 'phones');
    if (waiting === issues.length) return { label: 'Sales not sent', line: `Still on ${phones}` };
    if (waiting === 0) return { label: 'Not checked in', line: `${phones} used in the last 7 days` };
    return { label: 'Check the phones', line: counted(issues.length, 'phone needs a look', 'phones need a look') };
  },
  sales: ({ length }) => ({ label: 'Sales', line: counted(length, 'sale came in late', 'sales came in late') }),
  data: () => ({ label: 'Records', line: 'Some records are missing' }),
};
