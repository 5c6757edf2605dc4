import { useState } from 'react';
import { View } from 'react-native';
import { Card, FilterChip } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { Hint, Label } from '@/components/kit/Words';
import {
  type AmountKind,
  formatPriceBasisExample,
  marginFillPreviewLines,
  marginPercent,
  mergePinnedPriceRowIds,
  missingPriceFillIds,
  type PriceBasis,
  pickPriceBasisExampleRow,
} from '@/lib/intake/price-basis';
import { resolveEffectiveProfile, shouldOfferPriceBasisQuestions } from '@/lib/intake/profile';
import type { ReasonCode, ReviewReason } from '@/lib/intake/review';
import type { BulkProductRow } from '@/lib/intake/row';
import { levelSellPriceSummary } from '@/lib/intake/row-packaging';
import { reviewIndex } from '@/lib/intake/sheet';
import { formatCount } from '@/lib/text/count';
import { TypedField, useWorkbenchStyles, WorkbenchButton } from '../../kit';
import { BucketBar } from '../../table/BucketBar';
import { useWorkbench, useWorkbenchState } from '../../workbench';
import { StagePage } from '../StagePage';
import type { IntakeWizardModel } from '../use-intake-wizard';

const MOST_LISTED = 50;

interface WizardPricesStageProps {
  model: IntakeWizardModel;
  onEditRow: (rowId: string) => void;
  onOpenBucketInSheet: (code: ReasonCode) => void;
  onGoToUnits: () => void;
}

export function WizardPricesStage({ model, onEditRow, onOpenBucketInSheet, onGoToUnits }: WizardPricesStageProps) {
  const { wizard, rows, draft, review } = model;
  const styles = useWorkbenchStyles();
  const workbench = useWorkbench();
  const businessProfile = useWorkbenchState((state) => state.businessProfile);
  const margin = useWorkbenchState((state) => state.margin);
  const busy = useWorkbenchState((state) => state.busy);
  // A row that got its price stays where it is, so that the next field doesn't jump under the hand.
  const [pinned, setPinned] = useState(() => mergePinnedPriceRowIds([], review, MOST_LISTED));
  const shown = mergePinnedPriceRowIds(pinned, review, MOST_LISTED);
  if (shown.length !== pinned.length) setPinned(shown);
  const byId = new Map(rows.map((row) => [row.id, row]));
  const percent = marginPercent(margin);
  const preview = percent === null ? [] : marginFillPreviewLines(byId, missingPriceFillIds(review), percent);
  const { reasons } = reviewIndex(review);
  const asksBasis = shouldOfferPriceBasisQuestions(resolveEffectiveProfile(businessProfile, wizard.profile), rows);
  return (
    <StagePage title="Selling prices" hint="Every product needs one before it is imported.">
      {asksBasis ? <BasisQuestions model={model} onGoToUnits={onGoToUnits} /> : null}
      {review.buckets.price ? <BucketBar filter="price" draft={draft} review={review} /> : null}
      {preview.map(({ id, name, cost, sell }) => (
        <Hint key={id}>{`${name}: cost ${cost} → price ${sell}`}</Hint>
      ))}
      {shown.length ? (
        <Card style={{ gap: 12 }}>
          {shown.map((id) => {
            const row = byId.get(id);
            const name = row?.name.trim() || 'Unnamed product';
            return row ? (
              <View key={id} style={styles.between}>
                <View style={styles.flex}>
                  <Label numberOfLines={2}>{name}</Label>
                  <Hint>{toldOf(row, reasons.get(id))}</Hint>
                </View>
                <View style={{ width: 130 }}>
                  <TypedField
                    compact
                    numeric
                    label={`Selling price · row ${name}`}
                    placeholder="Selling price"
                    value={row.price}
                    disabled={busy || Boolean(row.publishedProductId)}
                    onCommit={(price) => workbench.editRow(id, { price })}
                  />
                </View>
                <IconButton icon="create-outline" label={`Edit ${name}`} onPress={() => onEditRow(id)} />
              </View>
            ) : null;
          })}
        </Card>
      ) : (
        <Hint role="status">Every product has its price.</Hint>
      )}
      {review.buckets.units ? (
        <>
          <Label>Units to confirm</Label>
          <BucketBar filter="units" draft={draft} review={review} />
        </>
      ) : null}
      {review.buckets.price > MOST_LISTED ? (
        <WorkbenchButton
          variant="ghost"
          title={`Open ${formatCount(review.buckets.price)} in table`}
          onPress={() => onOpenBucketInSheet('price')}
        />
      ) : null}
    </StagePage>
  );
}

/** What is wrong with a price that was typed; else what helps to find one. */
function toldOf(row: BulkProductRow, reason: ReviewReason | undefined): string {
  if (row.price.trim()) return reason?.code === 'price' ? reason.message : (levelSellPriceSummary(row) ?? 'Priced');
  return row.cost.trim() ? `Cost ${row.cost}` : 'No price yet';
}

/** What a list's amounts are for, where products come in packs. */
function BasisQuestions({
  model: { rows, review },
  onGoToUnits,
}: {
  model: IntakeWizardModel;
  onGoToUnits: () => void;
}) {
  const styles = useWorkbenchStyles();
  const { batchBasis } = useWorkbench();
  const costBasis = useWorkbenchState((state) => state.costBasis);
  const sellBasis = useWorkbenchState((state) => state.sellBasis);
  const example = pickPriceBasisExampleRow(rows);
  if (!example) return null;
  const question = (kind: AmountKind, title: string, chosen: PriceBasis | null) => {
    const read = formatPriceBasisExample(example, kind);
    return (
      <View style={{ gap: 8 }}>
        <Label>{title}</Label>
        <View style={styles.wrap}>
          <FilterChip
            label="The whole pack"
            accessibilityLabel={`${title} The whole pack`}
            selected={chosen === 'outer'}
            onPress={() => batchBasis(kind, 'outer')}
          />
          <FilterChip
            label="One item"
            accessibilityLabel={`${title} One item`}
            selected={chosen === 'single'}
            onPress={() => batchBasis(kind, 'single')}
          />
        </View>
        {read ? <Hint>{read}</Hint> : null}
      </View>
    );
  };
  return (
    <Card style={{ gap: 16 }}>
      {question('cost', 'What are your costs for?', costBasis)}
      {question('price', 'What are your selling prices for?', sellBasis)}
      {review.buckets.units ? (
        <View style={styles.wrap}>
          <WorkbenchButton
            variant="ghost"
            title={`Confirm the units of ${formatCount(review.buckets.units)} products`}
            onPress={onGoToUnits}
          />
        </View>
      ) : null}
    </Card>
  );
}
