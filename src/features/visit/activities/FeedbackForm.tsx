import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Banner, FilterChip, TextField } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { usePlace } from '@/components/place';
import {
  buildFeedbackPayload,
  FEEDBACK_OUTCOME_LABELS,
  FEEDBACK_OUTCOMES,
  type FeedbackOutcome,
  hasFeedbackGps,
} from '@/lib/field/activities';
import { parseOptionalCostCents } from '@/lib/money/typed-amount';
import { type Coords, captureFieldGpsWithRetry } from '@/services/field';
import { PhotoStrip } from './PhotoStrip';
import { type ActivityFormProps, ActivityFrame, FormBody, StickyCta } from './parts';
import { usePhotos } from './use-photos';
import { useRecord } from './use-record';

const GPS_WORDS = {
  title: 'GPS required',
  message: 'Turn on location and try again. Feedback says where it was given.',
};

export function FeedbackForm(form: ActivityFormProps) {
  const [outcome, setOutcome] = useState<FeedbackOutcome | null>(null);
  const [notes, setNotes] = useState('');
  const [price, setPrice] = useState('');
  const { currencyCode } = usePlace();
  const [coords, setCoords] = useState<Coords | null>(null);
  const [isLocating, setIsLocating] = useState(false);
  const photos = usePhotos({
    ...form,
    kind: 'feedback',
    most: 1,
    full: { title: 'Photo added', message: 'One photo is enough for this outcome.' },
  });
  const { isSaving, record } = useRecord(form, 'feedback');
  const competitorPrice = parseOptionalCostCents(price);

  async function locate(): Promise<Coords | null> {
    if (coords) return coords;
    setIsLocating(true);
    const fix = await captureFieldGpsWithRetry(form.storeId, GPS_WORDS).finally(() => setIsLocating(false));
    setCoords(fix);
    return fix;
  }

  async function save() {
    if (competitorPrice.invalid) return record({ ok: false, message: 'Enter the competitor’s price as an amount.' });
    if (!outcome) return record(buildFeedbackPayload({ outcome, coords }));
    if (!(await photos.mayLeaveOut())) return;
    const fix = await locate();
    // The rep gave up looking for a position, and knows why nothing is saved.
    if (!hasFeedbackGps(fix)) return;
    const competitorPriceCents = competitorPrice.cents;
    await record(buildFeedbackPayload({ outcome, coords: fix, photoUrls: photos.urls, notes, competitorPriceCents }));
  }

  return (
    <ActivityFrame
      title="Feedback"
      hint="How did it go at this shop?"
      isTyped={outcome !== null || photos.list.length > 0 || `${notes}${price}`.trim() !== ''}
      onClose={form.onClose}
    >
      <FormBody>
        <View role="group" aria-label="Outcome" style={styles.chips}>
          {FEEDBACK_OUTCOMES.map((key) => (
            <FilterChip
              key={key}
              label={FEEDBACK_OUTCOME_LABELS[key]}
              selected={outcome === key}
              onPress={() => setOutcome(key)}
            />
          ))}
        </View>
        {outcome === 'customer_closed' && photos.list.length === 0 ? (
          <Banner tone="info">Show the closed shop in a photo.</Banner>
        ) : null}
        <TextField label="Note" value={notes} onChangeText={setNotes} maxLength={500} multiline />
        <TextField
          label="Competitor’s price (optional)"
          currency={currencyCode}
          value={price}
          onChangeText={setPrice}
          keyboardType="decimal-pad"
          placeholder="0.00"
        />
        <SectionHeading>Photo</SectionHeading>
        <PhotoStrip photos={photos} />
      </FormBody>
      <StickyCta
        label="Save feedback"
        busy={isSaving || isLocating}
        disabled={photos.isSending}
        onPress={() => void save()}
      />
    </ActivityFrame>
  );
}

const styles = StyleSheet.create({ chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 } });
