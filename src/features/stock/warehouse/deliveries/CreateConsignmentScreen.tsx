/*
 * Draws the form that records goods from a supplier into a warehouse and posts them in one step.
 * Nearly all state and actions come from useDeliveryForm; the components here lay them out and
 * send changes back. The header fields, the lines and the scanner all feed that one form, and the
 * footer is worked out from its draft on each render. After a save, the posted result shows as a
 * notice above the fields.
 */
import { Text } from '@/components/base/Text';
import { DatePickerField } from '@/components/dates/DatePickerField';
import { TextField } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { deliveryTotalCents } from '@/lib/stock/receive';
import { isFilled } from '@/lib/stock/workspace';
import { canReceiveStock, RECEIVE_DENIED_REASON, RECEIVE_OFFLINE_REASON } from '@/services/stock/workspace';
import {
  PrimaryButton,
  placeOptions,
  productOptions,
  SearchableSelect,
  StockloomProvider,
  useStockloom,
  useStockloomStyles,
} from '../../workspace';
import { DocumentScreen } from '../../workspace/document/DocumentScreen';
import { HeadField, HeadFields, SupplierField } from '../../workspace/document/head-fields';
import { PostedNotice } from '../../workspace/document/PostedNotice';
import { AddLineButton, DocumentFooter } from '../../workspace/document/parts';
import { useLineScanner } from '../../workspace/document/use-line-scanner';
import { DeliveryLineWell } from './DeliveryLineWell';
import { useDeliveryForm } from './use-delivery-form';

/**
 * The provider has to sit above DeliveryForm, which reads the products from it through
 * useStockloom and so cannot supply it for itself.
 */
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
  // Built once here and handed to every line, so the lines do not each turn the product list into
  // options again.
  const options = productOptions(useStockloom().products);
  // Called only here. HeaderFields gets the result as a prop, so that the header and the lines
  // work on the same form.
  const form = useDeliveryForm();
  const { draft } = form;
  // The scanner has three ends to connect: scans go to form.scan, its action sits in the page
  // header, and its sheet is rendered after the lines.
  const scanner = useLineScanner(form.scan);
  const into = ['Into', form.into?.name] as const;
  // Only filled lines count, so with two filled lines and a blank one the footer says 2.
  const count = ['Lines', String(draft.lines.filter(isFilled).length)] as const;
  // Worked out on every render, but it reaches the footer only if showsCosts is true.
  const total = ['Total cost', money(deliveryTotalCents(draft.lines, form.products))] as const;
  // Lines are keyed by line.key while their number comes from the position: removing the second of
  // three turns the third into number 2 without mixing up its fields. A line whose product is not
  // found gets undefined as its product. Saving is disabled while the form is empty.
  return (
    <DocumentScreen
      title="Receive Stock"
      subtitle="From a supplier into a warehouse"
      actions={[scanner.action]}
      isAllowed={canReceiveStock}
      deniedText={RECEIVE_DENIED_REASON}
      offlineText={RECEIVE_OFFLINE_REASON}
      isLoading={form.isLoading}
      isSaving={form.isSaving}
      onDiscard={form.discard}
      news={form.posted?.at ?? undefined}
      footer={
        <DocumentFooter
          isEmpty={form.isEmpty}
          lines={draft.lines}
          figures={form.showsCosts ? [count, total, into] : [count, into]}
        >
          <PrimaryButton label="Save and post" disabled={form.isEmpty} loading={form.isSaving} onPress={form.save} />
        </DocumentFooter>
      }
    >
      {form.posted ? <PostedNotice posted={form.posted} verb="Received" onDismiss={form.dismissPosted} /> : null}
      <HeaderFields form={form} />
      <Text role="heading" aria-level={2} style={shared.name}>
        Items
      </Text>
      {draft.lines.map((line, index) => (
        <DeliveryLineWell
          key={line.key}
          line={line}
          number={index + 1}
          product={form.products.get(line.productId)}
          options={options}
          showsCosts={form.showsCosts}
          onChange={draft.change}
          onRemove={draft.remove}
        />
      ))}
      <AddLineButton onPress={draft.add} />
      {scanner.sheet}
    </DocumentScreen>
  );
}

function HeaderFields({ form }: { form: ReturnType<typeof useDeliveryForm> }) {
  // Each field passes changeHeader only the part it changes. The warehouse takes another way: it
  // is set through choose and read back from form.into, not from the header.
  const { header, today, changeHeader, choose, warehouses } = form;
  // The date cannot lie after today, although its field is named expectedOn. The reference may
  // stay empty and is cut off at 60 characters. Until a warehouse is known, the select gets an
  // empty string and shows its placeholder.
  return (
    <HeadFields>
      <SupplierField value={header.supplierId} onChange={(supplierId) => changeHeader({ supplierId })} />
      <HeadField label="Into">
        <SearchableSelect
          accessibilityLabel="Destination warehouse"
          placeholder="Select warehouse"
          searchPlaceholder="Search warehouse"
          emptyText="No warehouse serves this outlet"
          value={form.into?.id ?? ''}
          options={placeOptions(warehouses)}
          onChange={(id) => choose({ id })}
        />
      </HeadField>
      <HeadField label="Reference">
        <TextField
          accessibilityLabel="Reference"
          placeholder="Optional"
          autoCorrect={false}
          maxLength={60}
          value={header.reference}
          onChangeText={(reference) => changeHeader({ reference })}
        />
      </HeadField>
      <HeadField>
        <DatePickerField
          label="Receiving date"
          value={header.expectedOn}
          max={today}
          onChange={(expectedOn) => changeHeader({ expectedOn })}
        />
      </HeadField>
    </HeadFields>
  );
}
