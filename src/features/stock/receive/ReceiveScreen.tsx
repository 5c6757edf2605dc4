/*
 * Takes in a supplier delivery line by line and, once it has been posted, shows a receipt in place
 * of the form. One form hook holds the typed header, the draft lines and the saved result, and the
 * choice between form and receipt hangs on that saved result alone. Supplier, waybill and date go
 * back to the hook through a wrapper that also leads on to the lines on a narrow screen, while the
 * destination has its own setter because it is not part of the header. The footer figures are
 * worked out from the draft lines on every render, so they follow the typing.
 */
import { Text } from '@/components/base/Text';
import { DatePickerField } from '@/components/dates/DatePickerField';
import { TextField } from '@/components/kit';
import { filledReceiveLines, formatReceiveCost, receiveGrandTotalGhs } from '@/lib/stock/receive';
import { placeById } from '@/lib/stock/workspace';
import { canReceiveStock, RECEIVE_DENIED_REASON, RECEIVE_OFFLINE_REASON } from '@/services/stock/workspace';
import {
  PrimaryButton,
  placeOptions,
  productOptions,
  SearchableSelect,
  useStockloom,
  useStockloomStyles,
} from '../workspace';
import { DocumentScreen } from '../workspace/document/DocumentScreen';
import { HeadField, HeadFields, SupplierField } from '../workspace/document/head-fields';
import { PostedNotice } from '../workspace/document/PostedNotice';
import { AddLineButton, DocumentFooter, useIsWide } from '../workspace/document/parts';
import { ComingTransfers, useComingTransfers } from './ComingTransfers';
import { ReceiptCard } from './ReceiptCard';
import { ReceiveLineWell } from './ReceiveLineWell';
import { type ReceiveForm, type ReceiveHeader, useReceiveForm } from './use-receive-form';

/**
 * Given to the form and to the receipt alike, so that title and access check stay the same when
 * one takes the place of the other.
 */
const FRAME = { title: 'Receive Stock', isAllowed: canReceiveStock, deniedText: RECEIVE_DENIED_REASON };

export function ReceiveScreen() {
  const form = useReceiveForm();
  // The hook runs above this choice, so its state outlives the swap. Dismissing the receipt sets
  // saved back to null, which brings the form back.
  return form.saved ? (
    <ReceiptCard {...form.saved} frame={FRAME} onNewReceive={form.dismissSaved} />
  ) : (
    <Delivery form={form} />
  );
}

function Delivery({ form }: { form: ReceiveForm }) {
  const shared = useStockloomStyles();
  const { products, productsById, openingPlaces } = useStockloom();
  const options = productOptions(products);
  const isWide = useIsWide();
  const coming = useComingTransfers();
  const { header, placeId, changeHeader, draft, currencyCode, showsCosts, posted, isSaving } = form;
  // Trimmed, so that a waybill of blanks counts as none: " 12 " gives "PO #12", while "  " gives
  // "NEW-PO". The save trims the same way.
  const reference = header.invoice.trim();
  // Line entry begins only when the change carries a supplier id that is not empty. A new date or
  // waybill is passed on and leaves the user where they are.
  const choose = (change: Partial<ReceiveHeader>) => {
    changeHeader(change);
    // On a phone the other fields, which are filled in or optional, are scrolled past.
    if (change.supplierId && !isWide) draft.begin();
  };
  // The name is undefined while placeId matches none of the opening places, so the figure may have
  // a label without a value.
  const into = ['Into', placeById(openingPlaces, placeId)?.name] as const;
  // Counts what filledReceiveLines keeps, not draft.lines.length, because a row still being filled
  // in has its place on the screen too.
  const count = ['Lines', String(filledReceiveLines(draft.lines, productsById).length)] as const;
  // Worked out even for somebody who may not see costs; it is the choice of figures in the footer
  // below that leaves it out for them.
  const total = [
    'Total inward value',
    formatReceiveCost(receiveGrandTotalGhs(draft.lines, productsById), currencyCode),
  ] as const;
  // The screen counts as loading until both the form and the coming transfers are past it.
  // Transfers that end up without data do not hold back the delivery, as their list then falls
  // back to an empty one.
  return (
    <DocumentScreen
      {...FRAME}
      subtitle={reference ? `PO #${reference}` : 'NEW-PO'}
      isLoading={form.isLoading || coming.status === 'loading'}
      isSaving={isSaving}
      onDiscard={form.discard}
      news={posted?.at ?? undefined}
      offlineText={RECEIVE_OFFLINE_REASON}
      footer={
        <DocumentFooter
          isEmpty={form.isEmpty}
          lines={draft.lines}
          figures={showsCosts ? [count, total, into] : [count, into]}
        >
          <PrimaryButton
            label="Accept Delivery & Stock In"
            disabled={form.isEmpty}
            loading={isSaving}
            onPress={form.save}
          />
        </DocumentFooter>
      }
    >
      {posted ? <PostedNotice posted={posted} verb="Received" onDismiss={form.dismissPosted} /> : null}
      <ComingTransfers transfers={coming.data ?? []} />
      <HeaderFields form={form} onChange={choose} />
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

/**
 * Supplier, waybill and date each report a partial header holding just their own key, so one
 * change cannot overwrite another field with an older value.
 */
function HeaderFields({ form, onChange }: { form: ReceiveForm; onChange(change: Partial<ReceiveHeader>): void }) {
  // The date in this header is the one to show, which the hook has already put in place of the raw
  // one. The choose taken here sets the destination and is not the function of that name in
  // Delivery, so picking a place does not begin line entry.
  const { header, today, placeId, choose } = form;
  const { openingPlaces } = useStockloom();
  return (
    <HeadFields>
      <SupplierField value={header.supplierId} onChange={(supplierId) => onChange({ supplierId })} />
      <HeadField label="Delivery Waybill">
        <TextField
          accessibilityLabel="Delivery Waybill"
          placeholder="Optional"
          autoCapitalize="characters"
          autoCorrect={false}
          maxLength={60}
          value={header.invoice}
          onChangeText={(invoice) => onChange({ invoice })}
        />
      </HeadField>
      <HeadField label="Destination">
        <SearchableSelect
          accessibilityLabel="Destination"
          placeholder="Select Floor or warehouse"
          searchPlaceholder="Search warehouse"
          value={placeId}
          options={placeOptions(openingPlaces)}
          onChange={(id) => choose({ id })}
        />
      </HeadField>
      <HeadField>
        <DatePickerField
          label="Receiving date"
          value={header.date}
          max={today}
          onChange={(date) => onChange({ date })}
        />
      </HeadField>
    </HeadFields>
  );
}
