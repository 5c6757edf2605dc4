// The words of the organisation's reports.

export const CHANNEL_LABELS = {
  in_store: 'In-store',
  online_b2c: 'Online shop',
  online_b2b: 'Online wholesale',
} as const;

export type ReportChannel = keyof typeof CHANNEL_LABELS;

export const AUDIENCE_LABELS = { b2c: 'Shoppers', b2b: 'Businesses' } as const;

export type ReportAudience = keyof typeof AUDIENCE_LABELS;

const labelIn = (labels: Record<string, string>, id: string) =>
  (Object.hasOwn(labels, id) ? labels[id] : undefined) ?? id;

export const reportChannelLabel = (channel: string): string => labelIn(CHANNEL_LABELS, channel);

/** What customers owe; nothing owed is said in a word. */
export const formatCredit = (cents: number | null | undefined, money: (cents: number) => string): string =>
  cents ? money(cents) : 'None';
