/*
 * Shows a partner's coupons at the open outlet and lets staff add or remove them, each under its
 * own right. The loaded coupons feed a list that is then changed in place: a coupon is put in or
 * taken out once the server call has succeeded, without loading the list again. Adding and
 * removing share one busy state and one way of reporting failures. Faults in the typed form appear
 * under its fields, while failed requests open an error dialog.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { useAttempt } from '@/components/data/use-attempt';
import { useChangedList } from '@/components/data/use-changed-list';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Button, Card, TextField } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint, Label } from '@/components/kit/Words';
import { confirm, showError } from '@/components/overlays/alerts';
import { EMPTY_COUPON, readCouponForm } from '@/lib/customers/partners/coupon-form';
import { type PartnerRecord, partnerErrorMessage } from '@/lib/customers/partners/record';
import { formatStoreDateTime, storeInstantMillis } from '@/lib/dates/store-instant';
import {
  createPartnerCoupon,
  listPartnerCoupons,
  type PartnerCoupon,
  removePartnerCoupon,
} from '@/services/customers/partners';
import { useThemeColor } from '@/theme/theme-store';
import { useOpenScope } from '../frame/scope';

/** Percent off for the partner's members, for whoever gives the code at the till. */
export function CouponsSection({ partner }: { partner: PartnerRecord }) {
  // Creating governs the form, updating governs the remove buttons; someone may hold one right
  // without the other.
  const { storeId, canCreatePromos, canUpdatePromos } = useOpenScope();
  const colors = useThemeColor();
  const reading = useServerData(`partner-coupons:${storeId}:${partner.id}`, () =>
    listPartnerCoupons(storeId, partner.id),
  );
  // The list to draw is coupons, not reading.data, which knows nothing of later additions and
  // removals.
  const [coupons, change] = useChangedList(reading.data);
  const [form, setForm] = useState(EMPTY_COUPON);
  // Cancel only closes the form, so the typed values are still there when it is opened again.
  const [isOpen, setIsOpen] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // One runner for both actions, so isBusy disables every remove button while a coupon is being
  // saved, and Cancel while one is being removed.
  const [isBusy, run] = useOneAtATime();
  const attempt = useAttempt();

  // The catch sits inside run, so a failed request ends in a dialog and not in a rejected promise.
  // The work stops at the failing await, which leaves list and form as they were.
  const runBusy = (title: string, fallback: string, work: () => Promise<void>) =>
    run(() => work().catch((failure) => showError(title, partnerErrorMessage(failure, fallback))));

  function submit() {
    if (!canCreatePromos) return;
    // The form yields either a coupon or a fault to show; the current time is passed in for
    // reading it.
    const { coupon, error: fault } = readCouponForm(form, new Date());
    // Also clears the message of an earlier try once the form reads without a fault.
    setError(fault ?? null);
    if (!coupon) return;
    void runBusy('Add coupon', 'Could not add this coupon.', async () => {
      const made = await attempt((id) => createPartnerCoupon(storeId, partner.id, { ...coupon, id }));
      // Any row with the same id is dropped before the new one goes to the top, so a coupon
      // already listed appears once and React's row keys stay unique.
      change((rows) => [made, ...rows.filter(({ id }) => id !== made.id)]);
      setIsOpen(false);
      // Percent and days stay for the next coupon; code and limit are emptied. The updater form
      // works on the latest state, as the one captured by submit may be old after the await.
      setForm((typed) => ({ ...typed, code: '', limit: '' }));
    });
  }

  // The question comes before runBusy, so nothing is marked busy while the dialog waits, and a
  // refusal ends here without a request.
  async function detach(coupon: PartnerCoupon) {
    const question = `${coupon.code} will no longer work at any till.`;
    if (!(await confirm('Remove coupon?', question, { confirmText: 'Remove', destructive: true }))) return;
    await runBusy('Remove coupon', 'Could not remove this coupon.', async () => {
      await removePartnerCoupon(storeId, partner.id, coupon.id);
      change((rows) => rows.filter(({ id }) => id !== coupon.id));
    });
  }

  // Builds one input bound to one key of the form, replacing that key and copying the rest. Every
  // field but the code gets a decimal keyboard.
  const field = (key: keyof typeof form, label: string, placeholder?: string) => (
    <TextField
      label={label}
      placeholder={placeholder}
      inputMode={key === 'code' ? 'text' : 'decimal'}
      autoCapitalize="characters"
      autoCorrect={false}
      value={form[key]}
      onChangeText={(text) => setForm({ ...form, [key]: text })}
      containerStyle={styles.field}
    />
  );
  return (
    <Card style={styles.card}>
      <SectionHeading inCard>Coupons</SectionHeading>
      <Loaded from={reading} what="the coupons">
        {() =>
          coupons.length === 0 ? (
            <Hint>No coupons yet.</Hint>
          ) : (
            coupons.map((coupon) => (
              <CouponRow
                key={coupon.id}
                coupon={coupon}
                canManage={canUpdatePromos}
                busy={isBusy}
                onDetach={() => void detach(coupon)}
              />
            ))
          )
        }
      </Loaded>
      {canCreatePromos && !isOpen ? (
        <Button variant="outline" title="Add coupon" onPress={() => setIsOpen(true)} style={styles.start} />
      ) : null}
      {isOpen ? (
        <>
          <View style={styles.fields}>
            {field('code', 'Code', 'TERM15')}
            {field('percent', 'Percent off')}
            {field('limit', 'Usage limit', 'No limit')}
            {field('days', 'Valid for (days)')}
          </View>
          {error ? (
            <Hint role="alert" style={{ color: colors.danger }}>
              {error}
            </Hint>
          ) : null}
          <View style={styles.actions}>
            <Button variant="outline" title="Cancel" disabled={isBusy} onPress={() => setIsOpen(false)} />
            <Button title="Save coupon" loading={isBusy} onPress={submit} />
          </View>
        </>
      ) : null}
    </Card>
  );
}

interface CouponRowProps {
  coupon: PartnerCoupon;
  canManage: boolean;
  busy: boolean;
  onDetach(): void;
}

function CouponRow({ coupon, canManage, busy, onDetach }: CouponRowProps) {
  const timezone = useStoreTimezone(useOpenScope().storeId);
  const { code, percent_off, is_active, max_redemptions, redemption_count, ends_at } = coupon;
  const colors = useThemeColor();
  // A null limit means unlimited: three uses read "3 used", and with a limit of ten "3 of 10
  // used".
  const used = max_redemptions === null ? `${redemption_count} used` : `${redemption_count} of ${max_redemptions} used`;
  // The word is shown only when there is an end date. An end equal to the present moment still
  // reads "until".
  const end = storeInstantMillis(ends_at) < Date.now() ? 'expired' : 'until';
  // Ten uses of ten are within the limit; the eleventh brings up the warning.
  const isOverused = max_redemptions !== null && redemption_count > max_redemptions;
  return (
    <View style={styles.row}>
      <View style={styles.words}>
        <Label>{code}</Label>
        <Hint>{`${percent_off}% off · ${is_active ? 'On' : 'Off'} · best of coupon or partner book price`}</Hint>
        <Hint>{ends_at ? `${used} · ${end} ${formatStoreDateTime(ends_at, timezone)}` : used}</Hint>
        {isOverused ? (
          <Hint style={{ color: colors.warningStrong }}>
            Used more often than it allows. The report “Sold without the right” lists these sales.
          </Hint>
        ) : null}
      </View>
      {canManage ? (
        <Button variant="outline" size="sm" title="Remove from partner" disabled={busy} onPress={onDetach} />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  card: { gap: 12 },
  start: { alignSelf: 'flex-start' },
  fields: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  field: { flexGrow: 1, flexBasis: 130 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 12 },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 180, gap: 2 },
});
