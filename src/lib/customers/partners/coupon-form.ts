/*
 * Reads the coupon form's text fields into a coupon record, or returns the first error in field
 * order. Callers tell the outcomes apart by which key, error or coupon, is present.
 */
import { plainQuantityText } from '@/lib/quantities/typed';

export interface CouponForm {
  code: string;
  percent: string;
  /** Blank for no limit. */
  limit: string;
  days: string;
}

export const EMPTY_COUPON: CouponForm = { code: '', percent: '10', limit: '', days: '30' };

const DAY_MS = 86_400_000;

/** What the form asks for, or the first thing that is wrong with it. */
export function readCouponForm(form: CouponForm, now: Date) {
  const code = form.code.trim().toUpperCase();
  const percent_off = Number(plainQuantityText(form.percent));
  // Blank is caught before Number, which would make it 0 and have it refused below.
  const max_redemptions = form.limit.trim() ? Number(form.limit) : null;
  const days = Number(form.days);
  if (!/^[A-Z0-9_-]{3,32}$/.test(code)) return { error: 'Code: 3–32 letters, numbers, - or _.' };
  // Written as a negated range so that NaN from unreadable text fails too.
  if (!(percent_off > 0 && percent_off < 100)) return { error: 'Percent off must be between 1 and 99.' };
  if (max_redemptions !== null && !(Number.isInteger(max_redemptions) && max_redemptions >= 1))
    return { error: 'Usage limit must be a whole number of 1 or more, or blank for no limit.' };
  // Blank days become 0 and are refused here.
  if (!(Number.isInteger(days) && days >= 1 && days <= 3650))
    return { error: 'Valid for must be between 1 and 3650 days.' };
  // Both ends come from the same now; 30 days adds 30 × 86,400,000 ms, whatever the clocks do
  // locally.
  return {
    coupon: {
      code,
      percent_off,
      max_redemptions,
      starts_at: now.toISOString(),
      ends_at: new Date(now.getTime() + days * DAY_MS).toISOString(),
      is_active: true,
      partner_include_sub_partners: true,
      stacks_on_partner_book: false,
    },
  };
}
