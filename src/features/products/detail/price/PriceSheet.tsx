import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { DatePickerField } from '@/components/dates/DatePickerField';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Banner, Button, Sheet, TextField } from '@/components/kit';
import { askToDrop } from '@/components/navigation/use-leave-question';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { IS_SAME_UNIT } from '@/lib/catalog/following-costs';
import { outletPriceConfirmMessage } from '@/lib/catalog/product-permissions';
import { unitLabelOf } from '@/lib/catalog/workspace/data';
import {
  isPriceTyped,
  NO_DISCOUNT,
  openPriceForm,
  type PriceForm,
  paidCents,
  readPriceForm,
  typedCents,
  typeInto,
} from '@/lib/catalog/workspace/price-form';
import { fieldAmount, getCurrencySymbol } from '@/lib/money';
import { watchKeptPrices } from '@/services/catalog/workspace/kept-prices';
import { useAuthStore } from '@/stores/auth-store';
import { Hint, layout, Strong } from '../../parts';
import { KeptPrices } from '../../units/KeptPrices';
import { noDiscountNote } from '../page-figures';
import { SheetButtons } from '../sheets/SheetButtons';
import type { Workspace } from '../workspace';
import { handleUpdatePrice } from './save-price';
import { OutletTaxBreakdown } from './TaxBreakdownDisplay';

function guidanceOf({ outlet }: Workspace, outletName?: string | null): string {
  if (!outlet) return 'Catalog price. Outlets without their own price use it. Unit prices are edited on Price & units.';
  return outlet.isOutletScope
    ? outletPriceConfirmMessage(outletName)
    : 'Product-wide sale price. Unit prices are edited on Price & units.';
}

export function PriceSheet(workspace: Workspace) {
  const { context, product, model, outlet, sections, reload, openSheet } = workspace;
  const outletName = useAuthStore((auth) => auth.selectedStore?.name);
  const { currencyCode } = useOutletMoney();
  const { isOnline } = useNetworkStatus();
  const timeZone = useStoreTimezone(outlet?.storeId);
  const [isSaving, run] = useOneAtATime();
  // Until something is typed it follows the product, and the outlet's time zone as soon as that is known.
  const [typed, setTyped] = useState<{ form: PriceForm; opened: PriceForm } | null>(null);
  const opened = typed?.opened ?? openPriceForm(product, timeZone, currencyCode);
  const form = typed?.form ?? opened;

  const close = () => isSaving || openSheet(null);
  const dismiss = async () => {
    const isAsked = !isSaving && isPriceTyped(form, opened);
    if (!isAsked || (await askToDrop('These prices aren’t saved yet.'))) close();
  };
  const save = () =>
    run(async () => {
      const sinceSave = await watchKeptPrices(context, product.id);
      const isSaved = await handleUpdatePrice({ ...workspace, currency: currencyCode }, form, timeZone, opened);
      if (isSaved) openSheet(null);
      reload();
      await sinceSave();
    });
  const change = (name: keyof PriceForm) => (text: string) => setTyped({ form: typeInto(form, name, text), opened });
  const amount = (name: keyof PriceForm) => ({
    currency: currencyCode,
    value: form[name],
    onChangeText: change(name),
    keyboardType: 'decimal-pad' as const,
    onSubmitEditing: save,
  });
  const base = model.units.find(({ uom_id }) => uom_id === product.base_uom_id);
  const perUnit = base ? <Hint>{`per ${unitLabelOf(base)}`}</Hint> : null;
  const showsDiscount = sections.showDiscountEditing && noDiscountNote(workspace) === null;
  const previewCents = Math.max(0, typedCents(form.price) || 0) || product.price_cents;
  const costCents = sections.showCost ? (typedCents(form.cost) ?? product.cost_cents) : null;
  const hasDiscount = Boolean(form.discountPrice || form.discountPercentage);
  const read = readPriceForm(form, product, {
    timeZone,
    discountCapPercent: null,
    currency: currencyCode,
    sharedPriceCents: outlet?.isOutletScope ? outlet.sharedPriceCents : null,
  });
  const isDiscounted = showsDiscount && 'entry' in read;
  const paid = isDiscounted
    ? paidCents(read.entry, previewCents, currencyCode)
    : { today: previewCents, later: previewCents };
  const isLoss = previewCents > 0 && (costCents ?? 0) > paid.later;
  return (
    <Sheet
      visible
      scroll
      title={showsDiscount ? 'Price & units · Discount' : 'Price & units'}
      onClose={dismiss}
      footer={<SheetButtons confirm="Save" busy={isSaving} onCancel={close} onConfirm={save} />}
    >
      <View style={layout.stack}>
        <Hint>{guidanceOf(workspace, outletName)}</Hint>
        {outlet || isOnline ? null : <Banner tone="warning">Go online to change the catalog price.</Banner>}
        <TextField
          label="Selling Price"
          placeholder={fieldAmount(product.price_cents, currencyCode)}
          trailing={perUnit}
          {...amount('price')}
        />
        {sections.showCost ? (
          <TextField
            label="Cost Price"
            placeholder={fieldAmount(product.cost_cents ?? 0, currencyCode)}
            trailing={perUnit}
            {...amount('cost')}
          />
        ) : null}
        {isLoss && (costCents ?? 0) > previewCents ? <Banner tone="warning">{IS_SAME_UNIT}</Banner> : null}
        <KeptPrices
          cents={previewCents}
          beforeCents={product.price_cents}
          costCents={costCents}
          tiers={model.tiers?.filter(({ uomId }) => uomId === product.base_uom_id) ?? []}
        />
        {showsDiscount ? (
          <>
            <View style={layout.row}>
              <Strong variant="lg" style={layout.fill}>
                General Discount
              </Strong>
              {hasDiscount ? (
                <Button
                  title="End discount"
                  variant="ghost"
                  size="sm"
                  onPress={() => setTyped({ form: { ...form, ...NO_DISCOUNT }, opened })}
                />
              ) : null}
            </View>
            {outlet?.isOutletScope ? <Hint>Unlike the price, cost and discount hold at every outlet.</Hint> : null}
            <TextField
              label={`Discount Price (${getCurrencySymbol(currencyCode)})`}
              placeholder={fieldAmount(0, currencyCode)}
              trailing={perUnit}
              {...amount('discountPrice')}
            />
            <TextField
              label="Discount Percentage (%)"
              placeholder="e.g. 10"
              {...amount('discountPercentage')}
              currency={null}
              keyboardType="number-pad"
            />
            <View style={layout.wrap}>
              <View style={styles.date}>
                <DatePickerField
                  label="Start Date"
                  placeholder="e.g. 2026-06-09"
                  value={form.startDate}
                  onChange={change('startDate')}
                />
              </View>
              <View style={styles.date}>
                <DatePickerField
                  label="End Date"
                  placeholder="e.g. 2026-06-30"
                  value={form.endDate}
                  onChange={change('endDate')}
                />
              </View>
            </View>
          </>
        ) : null}
        {isLoss && (costCents ?? 0) <= previewCents ? (
          <Banner tone="warning">Costs more than it sells for.</Banner>
        ) : null}
        <OutletTaxBreakdown priceCents={paid.today} taxExempt={product.tax_exempt === 1} />
        {outlet ? <Hint>Price changes will sync to the server when online.</Hint> : null}
      </View>
    </Sheet>
  );
}

// Side by side on a phone, they would cut off their examples.
const styles = StyleSheet.create({ date: { flexGrow: 1, flexBasis: 200 } });
