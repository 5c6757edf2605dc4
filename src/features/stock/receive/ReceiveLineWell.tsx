import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { catalogBuyCostGhs, formatReceiveCost, receiveLineTotalGhs } from '@/lib/stock/receive';
import { type DraftLine, primaryReceiveUom, type StockloomProduct, withTyped } from '@/lib/stock/workspace';
import { Field, PrimaryPackQty, UomPackModal, useStockloomStyles } from '../workspace';
import { LineWell, type LineWellProps, NoProductYet, useIsJustChosen, useIsWide } from '../workspace/document/parts';

interface Props extends LineWellProps {
  product?: StockloomProduct;
  /** The currency; null for somebody who may not see costs. */
  costsIn: string | null;
}

export function ReceiveLineWell({ product, costsIn, ...well }: Props) {
  const isWide = useIsWide();
  const [isChoosingPacks, setIsChoosingPacks] = useState(false);
  const { line, number, onChange } = well;
  const isJustChosen = useIsJustChosen(line.productId);
  // Crates and loose pieces arrive side by side: who asks for the other packs has counted the scanned one.
  const choosePacks = () => {
    if (line.scans) onChange({ ...line, scans: undefined });
    setIsChoosingPacks(true);
  };
  const sku = product?.sku.trim();
  return (
    <LineWell {...well} hint={sku ? `SKU: ${sku}` : product ? '' : 'Select product to begin'}>
      <Field label="Qty received" style={isWide && styles.quantity}>
        {product ? (
          <PrimaryPackQty
            key={`${product.id}:${line.isNext}`}
            autoFocus={isJustChosen || Boolean(line.isNext)}
            product={product}
            qtyByUom={line.qtyByUom}
            onChange={(typed, uomId) => onChange(withTyped(line, typed, uomId))}
            onMore={choosePacks}
            accessibilityPrefix="Receive"
            qtyPlaceholder="Qty"
          />
        ) : (
          <NoProductYet />
        )}
      </Field>
      {costsIn && (product || isWide) ? (
        <View style={isWide && styles.cost}>
          {product ? <Cost product={product} line={line} number={number} currencyCode={costsIn} /> : null}
        </View>
      ) : null}
      <UomPackModal
        visible={isChoosingPacks}
        product={product}
        qtyByUom={line.qtyByUom}
        showCatalogCost={costsIn !== null}
        onChange={(typed, uomId) => onChange(withTyped(line, typed, uomId))}
        onClear={() => onChange({ ...line, qtyByUom: {} })}
        onClose={() => setIsChoosingPacks(false)}
      />
    </LineWell>
  );
}

function Cost({
  product,
  line,
  number,
  currencyCode,
}: {
  product: StockloomProduct;
  line: DraftLine;
  number: number;
  currencyCode: string;
}) {
  const shared = useStockloomStyles();
  const isWide = useIsWide();
  const pack = primaryReceiveUom(product);
  const cost = catalogBuyCostGhs(pack);
  const total = receiveLineTotalGhs(product, line);
  return (
    <View
      role="group"
      accessibilityLabel={`Cost row ${number}${cost === null ? ', not set on the product' : ''}`}
      style={isWide ? styles.column : shared.chipLine}
    >
      <Text style={shared.label}>Cost</Text>
      <Text style={[shared.meta, !isWide && shared.fill]}>
        {formatReceiveCost(cost, currencyCode)}
        {cost === null ? '' : ` / ${pack.label}`}
      </Text>
      {total === null ? null : <Text style={shared.qty}>{formatReceiveCost(total, currencyCode)}</Text>}
    </View>
  );
}

const styles = StyleSheet.create({
  quantity: { flex: 3.5 },
  cost: { flex: 2, minWidth: 0 },
  column: { alignItems: 'flex-end', gap: 4 },
});
