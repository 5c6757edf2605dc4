import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { useLocalData } from '@/components/data';
import { KIT_RADIUS } from '@/components/kit';
import { usePlace } from '@/components/place';
import { formatCurrency } from '@/lib/money';
import { taxSwitchName } from '@/lib/tax';
import { componentsOrSingleRate, decomposeInclusiveFlat } from '@/lib/tax/components';
import { resolveStoreTaxConfig, type StoreTaxConfig, type StoreTaxSettings } from '@/lib/tax/store-config';
import { readOutletTaxSettings } from '@/services/catalog/workspace/tax-configuration';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout, Strong } from '../../parts';

export function useStoreTaxPreview(store: (StoreTaxSettings & { id: string }) | null) {
  const settings = useLocalData(store && `tax:${store.id}`, ['store_settings', 'stores'], () =>
    readOutletTaxSettings(store?.id ?? ''),
  );
  const config = resolveStoreTaxConfig({ ...store, tax_configuration: settings.data?.tax_configuration });
  return { ...config, loading: store !== null && settings.status === 'loading' };
}

/** The price split by the open outlet's taxes. Of one in another's money they say nothing. */
export function OutletTaxBreakdown({ priceCents, taxExempt }: { priceCents: number; taxExempt: boolean }) {
  const store = useAuthStore((auth) => auth.selectedStore);
  const { loading, ...config } = useStoreTaxPreview(store);
  const { currencyCode } = usePlace();
  if (!store || loading || currencyCode !== (store.currency_code || 'GHS')) return null;
  return (
    <TaxBreakdownDisplay {...config} displayPriceCents={priceCents} taxExempt={taxExempt} currencyCode={currencyCode} />
  );
}

interface TaxBreakdownDisplayProps extends Pick<StoreTaxConfig, 'taxRate' | 'taxEnabled' | 'components'> {
  displayPriceCents: number;
  taxExempt?: boolean;
  currencyCode?: string | null;
}

export function TaxBreakdownDisplay({
  displayPriceCents,
  taxRate,
  taxEnabled,
  components,
  taxExempt = false,
  currencyCode,
}: TaxBreakdownDisplayProps) {
  const colors = useThemeColor();
  const money = (cents: number) => formatCurrency(cents, currencyCode);
  const split = decomposeInclusiveFlat(displayPriceCents, componentsOrSingleRate(components, taxRate), {
    taxEnabled,
    taxExempt,
  });
  const parts = [{ name: 'Pre-tax Amount', cents: split.preTaxAmount }, ...split.components];
  const untaxed = taxExempt
    ? 'This product is tax exempt.'
    : `Tax is disabled. Enable ${taxSwitchName(!currencyCode || currencyCode === 'GHS')} under Outlets → Tax.`;
  return (
    <View style={[styles.box, { backgroundColor: colors.surfaceMuted }]}>
      {split.taxEnabled ? (
        <>
          <View style={[layout.row, styles.total, { borderColor: colors.surfaceBorder }]}>
            <Strong variant="sm" style={layout.fill}>
              Display Price (incl. tax):
            </Strong>
            <Strong style={layout.figure}>{money(split.displayPrice)}</Strong>
          </View>
          {parts.map(({ name, cents }) => (
            <View key={name} style={layout.row}>
              <Hint style={layout.fill}>{`${name}:`}</Hint>
              <Hint style={layout.figure}>{money(cents)}</Hint>
            </View>
          ))}
        </>
      ) : null}
      <View style={styles.note}>
        <Icon name="information-circle-outline" size={16} color={colors.neutral} />
        <Hint style={layout.fill}>
          {split.taxEnabled ? `Customer pays ${money(split.displayPrice)} total` : untaxed}
        </Hint>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  box: { gap: 8, padding: 12, borderRadius: KIT_RADIUS.control },
  total: { paddingBottom: 8, borderBottomWidth: 1 },
  note: { flexDirection: 'row', alignItems: 'center', gap: 8 },
});
