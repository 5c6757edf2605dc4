import type { AnchoredMenuItem } from '@/components/kit';
import { COUNT_SHEET_SCOPE_LABELS, COUNT_SHEET_SCOPES, type CountSheetOptions } from '@/lib/stock/count/sheet';
import { type BadgeTone, KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';

export const COUNT_TITLE = 'Stock Count Audit';
export const COUNT_LINE_CARD_LABELS = {
  product: 'Audited Item',
  quantity: 'Physical Shelf Count',
  system: 'System Recorded Balance',
  variance: 'Variance',
};

export const shouldUseCountLineCards = (width: number) => width < KIT_WIDE_BREAKPOINT;

export const countLineSkuHint = (sku: string | null | undefined) =>
  sku?.trim() ? `SKU: ${sku.trim()}` : 'Select product to begin';

export interface LineVariance {
  /** The line has a product. */
  ready: boolean;
  varianceQty: number;
  absHeadline: string;
  /** Empty for those who may not see costs. */
  valueLabel: string;
  /** Why what was typed is no quantity. */
  problem?: string;
}

export const countVarianceBadgeTone = (varianceQty: number): BadgeTone =>
  varianceQty < 0 ? 'danger' : varianceQty > 0 ? 'primary' : 'success';

export function countVarianceFeedback({ ready, varianceQty, absHeadline, valueLabel: value, problem }: LineVariance) {
  if (problem) return { qtyLabel: problem, valueLabel: '', tone: 'warning' as const };
  const tone: BadgeTone = ready ? countVarianceBadgeTone(varianceQty) : 'neutral';
  if (!ready) return { qtyLabel: '—', valueLabel: '', tone };
  if (varianceQty < 0)
    return { qtyLabel: `Variance: ${absHeadline} short`, valueLabel: value && `${value} loss`, tone };
  if (varianceQty > 0) return { qtyLabel: `Variance: +${absHeadline}`, valueLabel: value && `+${value} found`, tone };
  return { qtyLabel: 'Variance: Perfect Match', valueLabel: value, tone };
}

export function countVarianceBadgeLabel(variance: LineVariance): string {
  const { qtyLabel, valueLabel } = countVarianceFeedback(variance);
  return [qtyLabel, valueLabel].filter(Boolean).join(' · ');
}

/** "1 short · 0 over · 4 matched · Net ₵-3.00" */
export function countOutcomeText(lines: { short: number; over: number; matched: number }, netValue?: string): string {
  return `${lines.short} short · ${lines.over} over · ${lines.matched} matched${netValue ? ` · Net ${netValue}` : ''}`;
}

export function countSheetMenuItems(
  options: CountSheetOptions,
  onChange: (options: CountSheetOptions) => void,
): AnchoredMenuItem[] {
  const { showSystemQty } = options;
  return [
    { key: 'sep-sheet', label: '', type: 'separator' },
    {
      key: 'sheet-system-qty',
      label: showSystemQty ? 'Hide system qty (blind count)' : 'Show system qty',
      icon: showSystemQty ? 'eye-off-outline' : 'eye-outline',
      onPress: () => onChange({ ...options, showSystemQty: !showSystemQty }),
    },
    ...COUNT_SHEET_SCOPES.map(
      (scope): AnchoredMenuItem => ({
        key: `sheet-scope-${scope}`,
        label: COUNT_SHEET_SCOPE_LABELS[scope],
        icon: scope === options.scope ? 'radio-button-on' : 'radio-button-off',
        onPress: () => onChange({ ...options, scope }),
      }),
    ),
  ];
}
