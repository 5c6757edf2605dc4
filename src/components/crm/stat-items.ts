import { formatCurrency, formatCurrencyStatShorthand } from '@/lib/money';

/** One cell of a stat strip. */
export interface CrmStatItem {
  key: string;
  /** Drawn in capitals. */
  label: string;
  value: string;
  /** Read aloud, and shown on demand; the value when it is left out. */
  fullValue?: string;
  /** What to fall back to when the whole text doesn't fit; the value when it is left out. */
  compactValue?: string;
  /** Money that is owed. */
  emphasize?: boolean;
  success?: boolean;
  /** Wins over both. */
  muted?: boolean;
  /** As large as what is owed, without its colour. */
  isLarge?: boolean;
  /** Its share of the strip's width. */
  flex?: number;
  /** The figure stands for a list, which a press shows. */
  onPress?: () => void;
  /** That list is shown now. */
  selected?: boolean;
  /** Spoken in place of the label. */
  accessibilityLabel?: string;
  /** A part of the figure that leads elsewhere. */
  caption?: StatCaption;
}

export interface StatCaption {
  leading: string;
  actionLabel: string;
  onAction: () => void;
  actionSelected: boolean;
  actionAccessibilityLabel: string;
}

/** An amount needs more room than a count. */
const MONEY_FLEX = 2.25;

export interface CrmMoneyDisplay {
  value: string;
  fullValue: string;
  compact: boolean;
}

export function crmMoneyDisplay(cents?: number | null, currency?: string | null): CrmMoneyDisplay {
  const fullValue = formatCurrency(cents, currency);
  const short = formatCurrencyStatShorthand(cents, currency);
  const compact = short.length < fullValue.length;
  return { value: compact ? short : fullValue, fullValue, compact };
}

/** For a row, which shows the whole amount where it fits. */
export function rowMoney(cents?: number | null, currency?: string | null) {
  const { value, fullValue } = crmMoneyDisplay(cents, currency);
  return { trailingValue: value, trailingFull: fullValue };
}

export function crmMoneyStatItem(
  key: string,
  label: string,
  cents?: number | null,
  currency?: string | null,
): CrmStatItem {
  const { value, fullValue } = crmMoneyDisplay(cents, currency);
  const muted = !Number.isFinite(cents) || cents === 0;
  return { key, label, value, fullValue, muted, emphasize: !muted, flex: MONEY_FLEX };
}

/** Null for a count that couldn't be read. */
export function crmCountStatItem(key: string, label: string, count: number | null): CrmStatItem {
  return { key, label, value: count === null ? '–' : String(count), muted: !count, flex: 1 };
}
