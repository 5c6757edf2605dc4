/*
 * Edits how an outlet takes and receives money: tenders at the till, online checkout methods, the
 * payout number and the credit policy for sales on account. Nothing is sent from here; tender
 * switches go to the editor through set as rebuilt lists or objects, while payout and credit
 * values go through change as single form fields. The till, checkout and payout cards check isRead
 * first and otherwise show a retry in place of their controls, so values that were not read cannot
 * be edited.
 */
import { StyleSheet, View } from 'react-native';
import { MerchantStatusPill } from '@/components/organisation/chrome/MerchantStatusPill';
import { DemoCard, DemoLabel, DemoSectionHeader, DemoToggleRow } from '@/components/organisation/form';
import { getCurrencySymbol } from '@/lib/money';
import { MARKETPLACE_ONLINE_ONLY_NOTE } from '@/lib/organisation/online-methods';
import type { OutletPaymentOption } from '@/lib/organisation/outlet-form';
import {
  PAYOUT_NUMBER_CHANGE_WARNING,
  payoutNumberChanged,
  payoutNumberStatusView,
} from '@/lib/organisation/payout-status';
import type { OutletEditor } from '../editor';
import { CardGrid, Field, GridCell, Hint, HubChip, NotRead } from '../fields';

const NETWORKS = [
  { id: 'mtn-gh', label: 'MTN' },
  { id: 'vodafone-gh', label: 'Telecel' },
  { id: 'tigo-gh', label: 'AT' },
];

/**
 * Copies the list with one option switched and leaves the others as they are, so the editor's
 * current state is not mutated. An id that matches nothing gives an equal copy.
 */
const switched = (options: readonly OutletPaymentOption[], id: string, enabled: boolean) =>
  options.map((option) => (option.id === id ? { ...option, enabled } : option));

/**
 * One tender switch. A locked option keeps showing its value but cannot be changed, and the hint
 * says who locked it. The label can be replaced where the option's own would be unclear.
 */
const Tender = ({
  option,
  label = option.label,
  onChange,
}: {
  option: OutletPaymentOption;
  label?: string;
  onChange: (enabled: boolean) => void;
}) => (
  <DemoToggleRow
    title={label}
    hint={option.locked ? 'Locked by Support Desk.' : undefined}
    value={option.enabled}
    onValueChange={onChange}
    disabled={option.locked}
  />
);

/**
 * Lays out the four cards of the tab. The two account tenders are single objects instead of list
 * entries, so each is spread with its new enabled flag and needs no lookup by id.
 */
export function PaymentsTab({ editor }: { editor: OutletEditor }) {
  const { edited, set, isRead, reload } = editor;
  return (
    <CardGrid>
      <GridCell>
        <DemoCard>
          <DemoSectionHeader icon="cash-outline" title="At the till" subtitle="What cashiers can take in this shop." />
          {isRead('tenders') ? (
            <View style={styles.rows}>
              {edited.posPayments.map((option) => (
                <Tender
                  key={option.id}
                  option={option}
                  onChange={(enabled) => set({ posPayments: switched(edited.posPayments, option.id, enabled) })}
                />
              ))}
              <DemoLabel>For customers’ accounts</DemoLabel>
              <Tender
                option={edited.ledgerCheque}
                onChange={(enabled) => set({ ledgerCheque: { ...edited.ledgerCheque, enabled } })}
              />
              <Tender
                option={edited.ledgerMomo}
                label="MoMo on account"
                onChange={(enabled) => set({ ledgerMomo: { ...edited.ledgerMomo, enabled } })}
              />
            </View>
          ) : (
            <NotRead onRetry={reload} />
          )}
        </DemoCard>
      </GridCell>
      <GridCell>
        <OnlineCheckout editor={editor} />
      </GridCell>
      <GridCell>
        <PayoutNumber editor={editor} />
      </GridCell>
      <GridCell>
        <CreditPolicy editor={editor} />
      </GridCell>
    </CardGrid>
  );
}

/**
 * Works like the till card, but on the payments list and under its own read, so one card can show
 * a retry while the other stays usable. The word "online" is added to each label to tell it from
 * the till tender.
 */
export const OnlineCheckout = ({ editor: { edited, set, isRead, reload } }: { editor: OutletEditor }) => (
  <DemoCard>
    <DemoSectionHeader icon="globe-outline" title="Online checkout" subtitle={MARKETPLACE_ONLINE_ONLY_NOTE} />
    {isRead('checkout') ? (
      <View style={styles.rows}>
        {edited.payments.map((option) => (
          <Tender
            key={option.id}
            option={option}
            label={`${option.label} online`}
            onChange={(enabled) => set({ payments: switched(edited.payments, option.id, enabled) })}
          />
        ))}
      </View>
    ) : (
      <NotRead onRetry={reload} />
    )}
  </DemoCard>
);

/**
 * The number on file is shown masked, while the input is bound to a separate form field for a new
 * number; the placeholder says that leaving it empty keeps the old one. Users without the right
 * see the fields but cannot edit them.
 */
export function PayoutNumber({ editor: { form, saved, change, isRead, reload, rights } }: { editor: OutletEditor }) {
  const status = payoutNumberStatusView(form.payoutStatus);
  // The change warning needs a number already saved, so entering the first one does not trigger
  // it. Network and account name are compared with their saved values; the typed number goes in
  // without a saved counterpart, as only a masked form of the old one is at hand.
  const isChanged =
    saved.form.payoutMasked !== null &&
    payoutNumberChanged(
      { network: saved.form.payoutNetwork, accountName: saved.form.payoutAccountName },
      { network: form.payoutNetwork, accountName: form.payoutAccountName, accountNumber: form.payoutAccountNumber },
    );
  const editable = rights.canEditPayoutNumber;
  return (
    <DemoCard>
      <DemoSectionHeader icon="phone-portrait-outline" title="Payout number" subtitle={status.explanation} />
      {isRead('payout') ? (
        <>
          <View style={styles.status}>
            <MerchantStatusPill label={status.label} tone={status.tone} />
            {form.payoutMasked ? <Hint>{`On file: ${form.payoutMasked}`}</Hint> : null}
          </View>
          <DemoLabel>Network</DemoLabel>
          <View style={styles.chips}>
            {NETWORKS.map(({ id, label }) => (
              <HubChip
                key={id}
                label={label}
                selected={form.payoutNetwork === id}
                disabled={!editable}
                onPress={() => change({ payoutNetwork: id })}
              />
            ))}
          </View>
          <Field
            label={form.payoutMasked ? 'New number' : 'MoMo number'}
            keyboardType="phone-pad"
            editable={editable}
            placeholder={form.payoutMasked ? 'Leave empty to keep the one on file' : '024 000 0000'}
            value={form.payoutAccountNumber}
            onChangeText={(payoutAccountNumber) => change({ payoutAccountNumber })}
          />
          <Field
            label="Name on the account"
            autoCapitalize="words"
            editable={editable}
            value={form.payoutAccountName}
            onChangeText={(payoutAccountName) => change({ payoutAccountName })}
          />
          {isChanged ? <Hint>{PAYOUT_NUMBER_CHANGE_WARNING}</Hint> : null}
          {editable ? null : <Hint>Only the owner or an administrator can change this number.</Hint>}
        </>
      ) : (
        <NotRead onRetry={reload} />
      )}
    </DemoCard>
  );
}

/**
 * The limit is edited as text, where blank means unlimited, and can be typed only when
 * creditPolicyFromServer is true. The partner minimum switch is left out when its setting was not
 * read, with no retry shown, while the rest of the card stays.
 */
function CreditPolicy({ editor: { form, change, isRead } }: { editor: OutletEditor }) {
  return (
    <DemoCard>
      <DemoSectionHeader
        icon="people-outline"
        title="Sales on account"
        subtitle="For named customers who have no limit of their own."
      />
      <Field
        label={`Credit limit (${getCurrencySymbol(form.currencyCode)})`}
        hint="Leave it blank for unlimited."
        keyboardType="decimal-pad"
        editable={form.creditPolicyFromServer}
        currency={form.currencyCode}
        value={form.defaultCreditLimit}
        onChangeText={(defaultCreditLimit) => change({ defaultCreditLimit })}
      />
      <View style={styles.rows}>
        <DemoToggleRow
          title="Block sales over the limit"
          hint="Off: the till only warns."
          value={form.blockBusinessCreditLimit}
          onValueChange={(blockBusinessCreditLimit) => change({ blockBusinessCreditLimit })}
        />
        {isRead('partnerMinimum') ? (
          <DemoToggleRow
            title="Block partner orders under their minimum"
            hint="Off: the till only warns."
            value={form.blockPartnerMinimumOrder}
            onValueChange={(blockPartnerMinimumOrder) => change({ blockPartnerMinimumOrder })}
          />
        ) : null}
      </View>
    </DemoCard>
  );
}

const styles = StyleSheet.create({
  rows: { gap: 16 },
  status: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8, marginBottom: 12 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginBottom: 12 },
});
