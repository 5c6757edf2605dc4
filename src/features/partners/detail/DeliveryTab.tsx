import { useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { DatePickerField } from '@/components/dates/DatePickerField';
import { Banner, Button, Card, FilterChip, TextField } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint, Label } from '@/components/kit/Words';
import { showError } from '@/components/overlays/alerts';
import {
  PARTNER_DELIVERY_DAYS,
  type PartnerDeliveryForm,
  partnerDeliveryDraft,
  partnerDeliveryInput,
  partnerDeliverySummary,
  validatePartnerDelivery,
} from '@/lib/customers/partners/delivery';
import { type PartnerRecord, partnerErrorMessage } from '@/lib/customers/partners/record';
import { changesSince, laidOver } from '@/lib/values/changes';
import { savePartnerDelivery } from '@/services/customers/partners';
import {
  captureCurrentCoordinates,
  forwardGeocodeAddress,
  locationCaptureLabel,
} from '@/services/settings/store-location';
import { useThemeColor } from '@/theme/theme-store';
import { useOpenScope } from '../frame/scope';

type LocateMode = 'gps' | 'address';

const NOT_FOUND = 'Could not find that address. Use current location at the delivery spot instead.';

/** Only one search for the spot runs at a time, and none touches a screen that was left. */
function useLocate(form: PartnerDeliveryForm, onFound: (pin: PartnerDeliveryForm['pin']) => void) {
  const [mode, setMode] = useState<LocateMode | null>(null);
  const [error, setError] = useState<string | null>(null);
  const isRunning = useRef(false);
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  async function locate(next: LocateMode) {
    if (isRunning.current) return;
    isRunning.current = true;
    setMode(next);
    setError(null);
    try {
      const lines = [form.address1, form.address2].map((line) => line.trim()).filter(Boolean);
      const found =
        next === 'gps' ? await captureCurrentCoordinates() : await forwardGeocodeAddress(lines.join(', '), form.city);
      if (!isOpen.current) return;
      if (found) onFound({ latitude: found.latitude, longitude: found.longitude });
      else setError(NOT_FOUND);
    } catch (failure) {
      if (isOpen.current) setError(partnerErrorMessage(failure, 'Could not find the delivery spot. Try again.'));
    } finally {
      isRunning.current = false;
      if (isOpen.current) setMode(null);
    }
  }
  return { mode, error, locate };
}

/** What is typed, and what stood there when that began. */
export interface DeliveryDraft {
  opened: PartnerDeliveryForm;
  form: PartnerDeliveryForm;
}

interface DeliveryTabProps {
  partner: PartnerRecord;
  /** The page's, as it outlasts a look at another tab. Null while nothing is typed. */
  draft: DeliveryDraft | null;
  onDraft(change: (held: DeliveryDraft | null) => DeliveryDraft | null): void;
  onSaved(partner: PartnerRecord): void;
}

/** When the partner's orders are brought, until when members may order, and where to. */
export function DeliveryTab({ partner, draft, onDraft, onSaved }: DeliveryTabProps) {
  const { storeId, canUpdate } = useOpenScope();
  const colors = useThemeColor();
  const stored = partnerDeliveryDraft(partner);
  const { opened, form } = draft ?? { opened: stored, form: stored };
  const state = draft ? 'edited' : partner.delivery ? 'saved' : 'new';
  const [showsErrors, setShowsErrors] = useState(false);
  const [isSaving, run] = useOneAtATime();
  const change = (fields: Partial<PartnerDeliveryForm>) =>
    onDraft((held) => ({ opened: held?.opened ?? stored, form: { ...(held?.form ?? stored), ...fields } }));
  const { mode, error, locate } = useLocate(form, (pin) => change({ pin }));
  const errors = validatePartnerDelivery(form);
  const errorOf = (field: keyof PartnerDeliveryForm) => (showsErrors ? errors[field] : undefined);
  const { schedule, cutoff } = partnerDeliverySummary(form);

  if (!canUpdate) {
    return (
      <Card style={styles.card}>
        <Label>{partner.delivery ? schedule : 'No delivery schedule'}</Label>
        {partner.delivery ? <Hint>{cutoff}</Hint> : null}
        <Hint>
          {[form.address1, form.address2, form.city, form.region, form.digitalAddress].filter(Boolean).join(', ')}
        </Hint>
      </Card>
    );
  }

  async function save() {
    setShowsErrors(true);
    if (Object.keys(errors).length > 0) return;
    const sent = form;
    try {
      const changes = changesSince(partnerDeliveryInput(opened), partnerDeliveryInput(sent));
      const saved = await savePartnerDelivery(storeId, partner.id, changes);
      onSaved(saved);
      const next = partnerDeliveryDraft(saved);
      // What was typed meanwhile stays, unsaved.
      onDraft((held) =>
        held && held.form !== sent ? { opened: next, form: laidOver(next, changesSince(sent, held.form)) } : null,
      );
    } catch (failure) {
      showError('Delivery', partnerErrorMessage(failure, 'Could not save the delivery settings. Try again.'));
    }
  }

  const text = (
    field: 'address1' | 'address2' | 'city' | 'region' | 'digitalAddress',
    label: string,
    hint?: string,
  ) => (
    <TextField
      label={label}
      placeholder={hint}
      maxLength={200}
      value={form[field]}
      onChangeText={(value) => change({ [field]: value })}
      containerStyle={styles.field}
    />
  );
  return (
    <View style={styles.tab}>
      <Banner tone="info" title={schedule}>
        {cutoff}
      </Banner>
      <View style={styles.columns}>
        <Card style={[styles.card, styles.column]}>
          <SectionHeading inCard>Schedule</SectionHeading>
          <View role="group" aria-label="Delivery days" style={styles.days}>
            {PARTNER_DELIVERY_DAYS.map(({ value, label, name }) => {
              const isChosen = form.weekdays.includes(value);
              const others = form.weekdays.filter((day) => day !== value);
              return (
                <FilterChip
                  key={value}
                  label={label}
                  accessibilityLabel={name}
                  selected={isChosen}
                  onPress={() => change({ weekdays: isChosen ? others : [...others, value] })}
                />
              );
            })}
          </View>
          {errorOf('weekdays') ? (
            <Hint role="alert" style={{ color: colors.danger }}>
              {errorOf('weekdays')}
            </Hint>
          ) : null}
          <View style={styles.fields}>
            <TextField
              label="Repeats every (weeks)"
              inputMode="numeric"
              value={form.intervalWeeks}
              error={errorOf('intervalWeeks')}
              onChangeText={(intervalWeeks) => change({ intervalWeeks })}
              containerStyle={styles.field}
            />
            <View style={styles.field}>
              <DatePickerField
                label="A delivery falls on"
                value={form.anchorDate}
                onChange={(anchorDate) => change({ anchorDate })}
              />
              {errorOf('anchorDate') ? (
                <Hint role="alert" style={{ color: colors.danger }}>
                  {errorOf('anchorDate')}
                </Hint>
              ) : null}
            </View>
            <TextField
              label="Orders close (days before)"
              inputMode="numeric"
              value={form.cutoffDays}
              error={errorOf('cutoffDays')}
              onChangeText={(cutoffDays) => change({ cutoffDays })}
              containerStyle={styles.field}
            />
            <TextField
              label="At (24-hour time)"
              placeholder="17:00"
              maxLength={5}
              value={form.cutoffTime}
              error={errorOf('cutoffTime')}
              onChangeText={(cutoffTime) => change({ cutoffTime })}
              containerStyle={styles.field}
            />
          </View>
        </Card>
        <Card style={[styles.card, styles.column]}>
          <SectionHeading inCard>Where to</SectionHeading>
          <View style={styles.fields}>
            {text('address1', 'Address')}
            {text('address2', 'Building or gate')}
            {text('city', 'Town')}
            {text('region', 'Region')}
            {text('digitalAddress', 'Digital address', 'GA-123-4567')}
          </View>
          <Hint>
            {form.pin ? `Pinned at ${form.pin.latitude}, ${form.pin.longitude}` : 'Not pinned on the map yet.'}
          </Hint>
          {error ? (
            <Hint role="alert" style={{ color: colors.danger }}>
              {error}
            </Hint>
          ) : null}
          <View style={styles.days}>
            <Button
              variant="outline"
              size="sm"
              title={locationCaptureLabel()}
              loading={mode === 'gps'}
              disabled={mode !== null}
              onPress={() => void locate('gps')}
            />
            <Button
              variant="outline"
              size="sm"
              title="Find the address"
              loading={mode === 'address'}
              disabled={mode !== null}
              onPress={() => void locate('address')}
            />
          </View>
        </Card>
      </View>
      <View style={styles.footer}>
        <Hint style={styles.state}>{STATES[state]}</Hint>
        <Button title="Save delivery" loading={isSaving} disabled={state === 'saved'} onPress={() => void run(save)} />
      </View>
    </View>
  );
}

const STATES = { new: 'No schedule yet', edited: 'Changes not saved yet', saved: 'Everything is saved' };

const styles = StyleSheet.create({
  tab: { gap: 16 },
  columns: { flexDirection: 'row', flexWrap: 'wrap', gap: 16 },
  column: { flexGrow: 1, flexBasis: 320 },
  card: { gap: 12 },
  days: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  fields: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  field: { flexGrow: 1, flexBasis: 200 },
  footer: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
  state: { flexGrow: 1 },
});
