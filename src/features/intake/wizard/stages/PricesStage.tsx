/*
 * Lists products that lack a selling price or have a wrong one, with a field to type it in place.
 * The ids on the list are pinned in local state: priced rows stay, and others join as room is
 * made. Typed prices go through the workbench's editRow, and the review that comes back decides
 * what each row says. Tools for the whole bucket, a preview of prices from the margin, and open
 * questions about units stand around the list. When the list is empty, the closing line is held
 * back while any row still has an unnamed price unit.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { Card } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { Hint, Label } from '@/components/kit/Words';
import {
  marginFillPreviewLines,
  marginPercent,
  mergePinnedPriceRowIds,
  missingPriceFillIds,
} from '@/lib/intake/price-basis';
import type { ReasonCode, ReviewReason } from '@/lib/intake/review';
import type { BulkProductRow } from '@/lib/intake/row';
import { levelSellPriceSummary, unnamedUnits } from '@/lib/intake/row-packaging';
import { reviewIndex } from '@/lib/intake/sheet';
import { countOf, formatCount } from '@/lib/text/count';
import { TypedField, useWorkbenchStyles, WorkbenchButton } from '../../kit';
import { OpenUnits } from '../../questions/UnitQuestions';
import { BucketBar } from '../../table/BucketBar';
import { useWorkbench, useWorkbenchState } from '../../workbench';
import { StagePage } from '../StagePage';
import type { IntakeWizardModel } from '../use-intake-wizard';

/**
 * Serves as the starting limit of the list and as the point past which the table is offered. That
 * button names the whole bucket and not the rest: 72 missing prices read "Open 72 in table".
 */
const MOST_LISTED = 50;
// What was paid tells what some prices are for.
const PRICE_UNITS = ['costUnit', 'priceUnit'] as const;

interface WizardPricesStageProps {
  model: IntakeWizardModel;
  onEditRow: (rowId: string) => void;
  onOpenBucketInSheet: (code: ReasonCode) => void;
  onGoToUnits: () => void;
}

export function WizardPricesStage({ model, onEditRow, onOpenBucketInSheet, onGoToUnits }: WizardPricesStageProps) {
  const { rows, draft, review } = model;
  const styles = useWorkbenchStyles();
  const workbench = useWorkbench();
  const margin = useWorkbenchState((state) => state.margin);
  // Locks the price fields while the workbench is at work; a row that already has a published
  // product stays locked after that too.
  const busy = useWorkbenchState((state) => state.busy);
  // A row that got its price stays where it is, so that the next field doesn't jump under the hand.
  const [pinned, setPinned] = useState(() => mergePinnedPriceRowIds([], review, MOST_LISTED));
  const { reasons } = reviewIndex(review);
  // As each gets its price, the next one joins the list.
  const priced = pinned.filter((id) => reasons.get(id)?.code !== 'price').length;
  // The limit grows by the number of pinned rows with no price problem left. With 50 pinned and 3
  // of them priced it becomes 53, so up to three waiting rows can join.
  const shown = mergePinnedPriceRowIds(pinned, review, MOST_LISTED + priced);
  // Setting state during render makes React render again at once with the longer list. The length
  // test ends this, as a merge that adds nothing sets nothing; it is enough only while the merge
  // keeps the pinned ids and adds new ones.
  if (shown.length !== pinned.length) setPinned(shown);
  const byId = new Map(rows.map((row) => [row.id, row]));
  const percent = marginPercent(margin);
  // Without a usable margin there is no percentage and so no preview. Otherwise the lines are
  // worked out for the rows whose price is missing, before anything is filled in.
  const preview = percent === null ? [] : marginFillPreviewLines(byId, missingPriceFillIds(review), percent);
  return (
    <StagePage title="Selling prices" hint="Every product needs one before it is imported.">
      <OpenUnits rows={rows} units={PRICE_UNITS} />
      {review.buckets.price ? <BucketBar filter="price" draft={draft} review={review} /> : null}
      {preview.map(({ id, name, cost, sell }) => (
        <Hint key={id}>{`${name}: cost ${cost} → price ${sell}`}</Hint>
      ))}
      {shown.length ? (
        <Card style={{ gap: 12 }}>
          {shown.map((id) => {
            // A pinned id can outlast its row, for instance when the row is removed from the
            // draft. Nothing is drawn for it then.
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
      ) : rows.some((row) => unnamedUnits(row).includes('priceUnit')) ? null : (
        <Hint role="status">Every product has its price.</Hint>
      )}
      {review.buckets.units ? (
        <>
          <Label>Units to confirm</Label>
          <BucketBar filter="units" draft={draft} review={review} />
          <View style={styles.wrap}>
            <WorkbenchButton
              variant="ghost"
              title={`See the units of ${countOf(review.buckets.units, 'product')}`}
              onPress={onGoToUnits}
            />
          </View>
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
  // A typed price shows its problem if the review has one about prices; problems of other kinds
  // aren't told here. A sound price gives the summary of its levels, or "Priced" when there is
  // none.
  if (row.price.trim()) return reason?.code === 'price' ? reason.message : (levelSellPriceSummary(row) ?? 'Priced');
  // Reached only with a blank price, so the cost can serve as a guide: a cost of 8 reads "Cost 8".
  return row.cost.trim() ? `Cost ${row.cost}` : 'No price yet';
}
