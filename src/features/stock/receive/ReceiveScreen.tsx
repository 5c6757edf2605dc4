import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { DatePickerField } from '@/components/dates/DatePickerField';
import { TextField } from '@/components/kit';
import { filledReceiveLines, formatReceiveCost, receiveGrandTotalGhs } from '@/lib/stock/receive';
import { canReceiveStock, RECEIVE_DENIED_REASON, RECEIVE_OFFLINE_REASON } from '@/services/stock/workspace';
import { useTextEnlargement } from '@/theme/use-type-scale';
import {
  Field,
  PrimaryButton,
  placeOptions,
  productOptions,
  SearchableSelect,
  supplierOptions,
  useStockloom,
  useStockloomStyles,
} from '../workspace';
import { DocumentScreen } from '../workspace/document/DocumentScreen';
import { AddLineButton, DocumentFooter } from '../workspace/document/parts';
import { ReceiptCard } from './ReceiptCard';
import { ReceiveLineWell } from './ReceiveLineWell';
import { type ReceiveHeader, type SavedReceive, useReceiveForm } from './use-receive-form';

const FRAME = { title: 'Receive Stock', isAllowed: canReceiveStock, deniedText: RECEIVE_DENIED_REASON };

export function ReceiveScreen() {
  const [saved, setSaved] = useState<SavedReceive | null>(null);
  return saved ? (
    <ReceiptCard {...saved} frame={FRAME} onNewReceive={() => setSaved(null)} />
  ) : (
    <ReceiveForm onSaved={setSaved} />
  );
}

function ReceiveForm({ onSaved }: { onSaved(saved: SavedReceive): void }) {
  const shared = useStockloomStyles();
  const { products, productsById } = useStockloom();
  const options = productOptions(products);
  const { header, changeHeader, draft, currencyCode, showsCosts, isSaving, save } = useReceiveForm(onSaved);
  const reference = header.invoice.trim();
  const count = ['Lines', String(filledReceiveLines(draft.lines, productsById).length)] as const;
  const total = [
    'Total inward value',
    formatReceiveCost(receiveGrandTotalGhs(draft.lines, productsById), currencyCode),
  ] as const;
  return (
    <DocumentScreen
      {...FRAME}
      subtitle={reference ? `PO #${reference}` : 'NEW-PO'}
      isSaving={isSaving}
      offlineText={RECEIVE_OFFLINE_REASON}
      footer={
        <DocumentFooter figures={showsCosts ? [count, total] : [count]}>
          <PrimaryButton label="Accept Delivery & Stock In" loading={isSaving} onPress={save} />
        </DocumentFooter>
      }
    >
      <HeaderFields header={header} onChange={changeHeader} />
      <Text role="heading" aria-level={2} style={shared.name}>
        Shipment Inventory Items
      </Text>
      {draft.lines.map((line, index) => (
        <ReceiveLineWell
          key={line.key}
          line={line}
          number={index + 1}
          product={productsById.get(line.productId)}
          options={options}
          costsIn={showsCosts ? currencyCode : null}
          onChange={draft.change}
          onRemove={draft.remove}
        />
      ))}
      <AddLineButton onPress={draft.add} />
    </DocumentScreen>
  );
}

function HeaderFields({ header, onChange }: { header: ReceiveHeader; onChange(change: Partial<ReceiveHeader>): void }) {
  const shared = useStockloomStyles();
  const { suppliers, openingPlaces } = useStockloom();
  const field = [styles.field, { flexBasis: 220 * useTextEnlargement() }];
  return (
    <View style={[shared.card, styles.fields]}>
      <Field label="Supplier" style={field}>
        <SearchableSelect
          accessibilityLabel="Supplier"
          placeholder="Select supplier"
          searchPlaceholder="Search supplier"
          emptyText="No suppliers assigned to this outlet"
          value={header.supplierId}
          options={supplierOptions(suppliers)}
          onChange={(supplierId) => onChange({ supplierId })}
        />
      </Field>
      <Field label="Delivery Waybill" style={field}>
        <TextField
          accessibilityLabel="Delivery Waybill"
          placeholder="Optional"
          autoCapitalize="characters"
          autoCorrect={false}
          maxLength={60}
          value={header.invoice}
          onChangeText={(invoice) => onChange({ invoice })}
        />
      </Field>
      <Field label="Destination" style={field}>
        <SearchableSelect
          accessibilityLabel="Destination"
          placeholder="Select Floor or warehouse"
          searchPlaceholder="Search warehouse"
          value={header.placeId}
          options={placeOptions(openingPlaces)}
          onChange={(placeId) => onChange({ placeId })}
        />
      </Field>
      <View style={field}>
        <DatePickerField label="Receiving date" value={header.date} onChange={(date) => onChange({ date })} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  fields: { flexDirection: 'row', flexWrap: 'wrap' },
  field: { flexGrow: 1, flexShrink: 1 },
});
