import { lazy, Suspense, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { DatePickerField } from '@/components/dates/DatePickerField';
import { TextField } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import type { PageHeaderAction } from '@/components/report';
import { deliveryTotalCents, usableDeliveryLines } from '@/lib/stock/receive';
import { canReceiveStock, RECEIVE_DENIED_REASON, RECEIVE_OFFLINE_REASON } from '@/services/stock/workspace';
import { useTextEnlargement } from '@/theme/use-type-scale';
import {
  Field,
  PrimaryButton,
  placeOptions,
  productOptions,
  SearchableSelect,
  StockloomProvider,
  supplierOptions,
  useStockloom,
  useStockloomStyles,
} from '../../workspace';
import { DocumentScreen } from '../../workspace/document/DocumentScreen';
import { AddLineButton, DocumentFooter } from '../../workspace/document/parts';
import { DeliveryLineWell } from './DeliveryLineWell';
import { useDeliveryForm } from './use-delivery-form';

const ScanSheet = lazy(() => import('@/components/catalog/ScanSheet'));

export function CreateConsignmentScreen() {
  return (
    <StockloomProvider>
      <DeliveryForm />
    </StockloomProvider>
  );
}

function DeliveryForm() {
  const shared = useStockloomStyles();
  const { money } = useOutletMoney();
  const { products, productsById } = useStockloom();
  const options = productOptions(products);
  const form = useDeliveryForm();
  const [isScanning, setIsScanning] = useState(false);
  const count = ['Lines', String(usableDeliveryLines(form.lines).length)] as const;
  const total = ['Total cost', money(deliveryTotalCents(form.lines))] as const;
  const scan: PageHeaderAction = {
    key: 'scan',
    label: 'Scan',
    icon: 'barcode-outline',
    onPress: () => setIsScanning(true),
  };
  return (
    <DocumentScreen
      title="Receive Stock"
      subtitle="From a supplier into a warehouse"
      actions={[scan]}
      isAllowed={canReceiveStock}
      deniedText={RECEIVE_DENIED_REASON}
      offlineText={RECEIVE_OFFLINE_REASON}
      isSaving={form.isSaving}
      footer={
        <DocumentFooter figures={form.showsCosts ? [count, total] : [count]}>
          <PrimaryButton label="Save and post" loading={form.isSaving} onPress={form.save} />
        </DocumentFooter>
      }
    >
      <HeaderFields form={form} />
      <Text role="heading" aria-level={2} style={shared.name}>
        Items
      </Text>
      {form.lines.map((line, index) => (
        <DeliveryLineWell
          key={line.key}
          line={line}
          number={index + 1}
          product={productsById.get(line.productId)}
          options={options}
          showsCosts={form.showsCosts}
          onChange={form.changeLine}
          onProduct={(productId) => void form.chooseProduct(line, productId)}
          onRemove={form.removeLine}
        />
      ))}
      <AddLineButton onPress={form.addLine} />
      {isScanning ? (
        <Suspense fallback={null}>
          <ScanSheet onScan={form.scan} onClose={() => setIsScanning(false)} />
        </Suspense>
      ) : null}
    </DocumentScreen>
  );
}

function HeaderFields({ form }: { form: ReturnType<typeof useDeliveryForm> }) {
  const shared = useStockloomStyles();
  const { suppliers } = useStockloom();
  const { header, changeHeader, warehouses } = form;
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
          onChange={(supplierId) => changeHeader({ supplierId })}
        />
      </Field>
      <Field label="Into" style={field}>
        <SearchableSelect
          accessibilityLabel="Destination warehouse"
          placeholder="Select warehouse"
          searchPlaceholder="Search warehouse"
          emptyText="No warehouse serves this outlet"
          value={header.placeId}
          options={placeOptions(warehouses)}
          onChange={(placeId) => changeHeader({ placeId })}
        />
      </Field>
      <Field label="Reference" style={field}>
        <TextField
          accessibilityLabel="Reference"
          placeholder="Optional"
          autoCorrect={false}
          maxLength={60}
          value={header.reference}
          onChangeText={(reference) => changeHeader({ reference })}
        />
      </Field>
      <View style={field}>
        <DatePickerField
          label="Expected delivery"
          value={header.expectedOn}
          onChange={(expectedOn) => changeHeader({ expectedOn })}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  fields: { flexDirection: 'row', flexWrap: 'wrap' },
  field: { flexGrow: 1, flexShrink: 1 },
});
