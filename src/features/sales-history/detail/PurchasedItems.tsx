/*
 * Lists the lines of one sale or return, then the amounts taken off it. Names, quantities and
 * prices come with the report row, so the list can draw at once; the returned quantity alone is
 * read from the sale's local detail and joins its line when that has loaded. Money stays in whole
 * cents until it is put into text with the caller's currency. The styles at the end are also used
 * by the detail view around this list.
 */
import { StyleSheet, View } from 'react-native';
import { useLocalData } from '@/components/data';
import { formatCurrency } from '@/lib/money';
import { formatItemQuantity } from '@/lib/orders/order-texts';
import { productSalesLineValueCents } from '@/lib/orders/report/product-sales';
import type { OrderReportRow } from '@/lib/orders/report/row';
import { joinFacts, unitLabelOf } from '@/lib/orders/report/wording';
import { getSaleDetail } from '@/services/sales/records/sale-records';
import { Words } from '../list/Words';

interface PurchasedItemsProps {
  row: OrderReportRow;
  currencyCode: string;
}

export function PurchasedItems({ row, currencyCode }: PurchasedItemsProps) {
  const money = (cents: number) => formatCurrency(cents, currencyCode);
  const sale = useLocalData(row.id, ['sales', 'transactions'], () => getSaleDetail(row.storeId, row.id));
  // Matches by line id. While the detail is loading, or when it has no such line, the answer is 0,
  // and the `> 0` test further down then leaves the "returned" fact out.
  const returnedOf = (id: string) => sale.data?.items.find((item) => item.id === id)?.returnedQuantity ?? 0;
  return (
    <View style={detailStyles.block}>
      <Words as="label">{row.isReturn ? 'Returned items' : 'Purchased items'}</Words>
      {row.items.length === 0 ? <Words as="note">No line items recorded for this sale.</Words> : null}
      {row.items.map((item) => (
        <View key={item.id} style={detailStyles.line}>
          <View style={detailStyles.grows}>
            <Words>{item.productName}</Words>
            <Words as="note">
              {joinFacts(
                `qty ${item.quantity}`,
                unitLabelOf(item),
                `${money(item.unitPriceCents)} ea`,
                item.unavailableSelectedQuantity > 0 &&
                  `${formatItemQuantity(item.unavailableSelectedQuantity)} not supplied`,
                returnedOf(item.id) > 0 && `returned ${formatItemQuantity(returnedOf(item.id))}`,
              )}
            </Words>
          </View>
          <Words as="figure">{money(productSalesLineValueCents(item, currencyCode))}</Words>
        </View>
      ))}
      <TakenOff label="Coupon" amount={row.discountCents > 0 && money(row.discountCents)} />
      <TakenOff label="Not supplied" amount={row.unpaidShortSupplyCents > 0 && money(row.unpaidShortSupplyCents)} />
    </View>
  );
}

/**
 * Takes `false` from callers whose `> 0 &&` test failed and then draws nothing. The minus sign is
 * added here, so callers pass a positive amount: 1000 cents of coupon reads as −10.00 with its
 * currency.
 */
const TakenOff = ({ label, amount }: { label: string; amount: string | false }) =>
  amount ? (
    <View style={detailStyles.line}>
      <View style={detailStyles.grows}>
        <Words>{label}</Words>
      </View>
      <Words as="figure">{`−${amount}`}</Words>
    </View>
  ) : null;

/**
 * `grows` gives the text the width that the figure leaves over, and `minWidth: 0` lets a long
 * product name shrink and wrap instead of pushing the figure out of the line.
 */
export const detailStyles = StyleSheet.create({
  body: { gap: 16 },
  inline: { padding: 16, maxWidth: 720 },
  block: { gap: 8 },
  line: { flexDirection: 'row', gap: 12 },
  grows: { flex: 1, minWidth: 0 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  button: { flexGrow: 1 },
});
