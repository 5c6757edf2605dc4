import { PARTNER_DEALS_NEED_INTERNET } from '@/lib/pricing/unit-price';
import { isRecord } from '@/lib/values/guards';
import { ApiError, isServerUnreachableError } from '@/services/api';
import { postAnswer, textOf } from '@/services/sales/online-payments/answers';

export interface CouponRequest {
  customer_id: string;
  coupon_code: string;
  /** With the price that the till asks now, from which the coupon takes off what is missing to its own. */
  items: { product_id: string; selected_uom_id: string | null; quantity: number; unit_price_cents: number }[];
}

/** What a partner's coupon takes off a sale. Never fails: then it takes nothing, and says why. */
export async function previewPosCouponTotals(
  storeId: string,
  body: CouponRequest,
): Promise<{ discountCents: number; validation?: unknown; message?: string }> {
  try {
    const path = `/stores/${encodeURIComponent(storeId)}/partners/pos/preview-totals`;
    const { data } = await postAnswer(path, { ...body });
    const { coupon, pos_partner_benefit_validation: validation = null } = isRecord(data) ? data : {};
    return { discountCents: (isRecord(coupon) && Number(coupon.discount_cents)) || 0, validation };
  } catch (error) {
    const words = error instanceof ApiError ? textOf(error.payload?.error) : undefined;
    // Without an answer nobody knows whether the coupon is good.
    const otherwise = isServerUnreachableError(error)
      ? PARTNER_DEALS_NEED_INTERNET
      : 'This coupon cannot be used on this sale.';
    return { discountCents: 0, message: words ?? otherwise };
  }
}
