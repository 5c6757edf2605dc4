import { partnersPath, readData, sendData, withQuery } from './path';

export interface PartnerCouponInput {
  code: string;
  percent_off: number;
  /** Null for no limit. */
  max_redemptions: number | null;
  starts_at: string;
  ends_at: string;
  is_active: boolean;
  partner_include_sub_partners: boolean;
  /** False: a member gets the better of the two. */
  stacks_on_partner_book: boolean;
}

export interface PartnerCoupon extends Omit<PartnerCouponInput, 'starts_at' | 'ends_at'> {
  id: string;
  starts_at: string | null;
  ends_at: string | null;
  redemption_count: number;
}

export const listPartnerCoupons = async (storeId: string, partnerId: string): Promise<PartnerCoupon[]> =>
  (await readData<{ coupons: PartnerCoupon[] }>(partnersPath(storeId, partnerId, 'coupons'))).coupons;

/** Made once under its id, whatever its dates are by the second press. */
export const createPartnerCoupon = (storeId: string, partnerId: string, coupon: PartnerCouponInput & { id?: string }) =>
  sendData<PartnerCoupon>('post', partnersPath(storeId, partnerId, 'coupons'), coupon);

export const removePartnerCoupon = (storeId: string, partnerId: string, couponId: string) =>
  sendData('delete', partnersPath(storeId, partnerId, 'coupons', couponId));

export interface OutletBook {
  id: string;
  name: string;
  is_active: boolean;
  /** "YYYY-MM-DD" */
  valid_from?: string | null;
}

/** The books that can price the outlet's sales. */
export const listOutletBooks = async (storeId: string): Promise<OutletBook[]> =>
  (await readData<{ books: OutletBook[] }>(partnersPath(storeId, 'outlet-books'))).books;

export interface TillProduct {
  id: string;
  name: string;
  sku: string | null;
}

/** One unit of a product as the outlet's till sells it. */
export interface TillPriceRow {
  product_id: string;
  uom_id: string;
  name: string;
  unit_label: string;
  book_price_cents: number | null;
  public_price_cents: number | null;
}

/** What the outlet sells under this name, SKU or barcode. */
export const findTillProducts = async (storeId: string, search: string): Promise<TillProduct[]> =>
  (await readData<{ products: TillProduct[] }>(withQuery(partnersPath(storeId, 'till-products'), { search }))).products;

export const getPartnerTillPrices = (storeId: string, partnerId: string, productIds: readonly string[]) =>
  readData<{ rows: TillPriceRow[]; currency_code: string }>(
    withQuery(partnersPath(storeId, partnerId, 'till-prices'), { product_ids: productIds.join(',') }),
  );
