/*
 * Asks whether products come in with opening stock, and takes the quantities. Two cases end early:
 * people who may not adjust stock can only clear the quantities there are, and a store that keeps
 * no stock gets an explanation. Otherwise the stock mode in the wizard's decisions picks the
 * checked row, and 'add' opens the Quantities list. That list shows a capped set of rows whose ids
 * are held in local state, and writes each committed text to the draft through the workbench.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { Card } from '@/components/kit';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { Hint, Label } from '@/components/kit/Words';
import { readMoney } from '@/lib/intake/money';
import {
  mergePinnedStockRowIds,
  noStockText,
  STOCK_LIST_CAP,
  stockListRowIds,
  stockRowsWithQuantity,
} from '@/lib/intake/opening-stock';
import { rowPackaging } from '@/lib/intake/row-packaging';
import { countOf, formatCount } from '@/lib/text/count';
import { TypedField, useWorkbenchStyles, WorkbenchButton } from '../../kit';
import { StockPlace, useStockPlace } from '../../questions/StockPlace';
import { OpenUnits } from '../../questions/UnitQuestions';
import { useWorkbench, useWorkbenchState } from '../../workbench';
import { StagePage } from '../StagePage';
import type { IntakeWizardModel } from '../use-intake-wizard';

/**
 * Kept outside the component so that each render passes the same array.
 */
const STOCK_UNIT = ['stockUnit'] as const;

interface WizardStockStageProps {
  model: IntakeWizardModel;
  onOpenSheet: () => void;
}

export function WizardStockStage({ model, onOpenSheet }: WizardStockStageProps) {
  const { rows, wizard } = model;
  const workbench = useWorkbench();
  const { canAdjustStock } = useWorkbenchState(({ rights }) => rights);
  const keepsStock = useWorkbenchState((state) => state.keepsStock);
  const storeName = useWorkbenchState((state) => state.storeName);
  const { stockMode } = wizard.decisions;
  const counted = stockRowsWithQuantity(rows);
  // Checked before keepsStock, so somebody without the right sees this page whatever the store
  // does. The hooks all stand above the early returns, because React needs them to run in the same
  // order on each render.
  if (!canAdjustStock)
    return (
      <StagePage title="Opening stock" hint="Somebody who manages stock can count these products later.">
        {counted ? (
          <WorkbenchButton
            variant="outline"
            title={`Clear the quantities of ${countOf(counted, 'product')}`}
            onPress={workbench.clearHeldStock}
          />
        ) : null}
      </StagePage>
    );
  // StagePage gets null as its content here: there is no question to answer, just the hint.
  if (!keepsStock)
    return (
      <StagePage title="Opening stock" hint={`${noStockText(storeName)} Its products come in without quantities.`}>
        {null}
      </StagePage>
    );
  return (
    <StagePage title="Do you have these products already?" hint="What lies on your shelves can be sold at once.">
      <RadioRows label="Opening stock">
        <RadioRow
          label="Add opening stock"
          hint={
            counted
              ? `${countOf(counted, 'product')} ${counted === 1 ? 'has' : 'have'} a quantity already.`
              : 'Type how many you have of each.'
          }
          checked={stockMode === 'add'}
          onPress={() => workbench.decideStock({ stockMode: 'add' })}
        />
        <RadioRow
          label="Start without stock"
          hint="Quantities in your list are left out. You can receive or count stock later."
          checked={stockMode === 'none'}
          onPress={() => workbench.decideStock({ stockMode: 'none' })}
        />
      </RadioRows>
      {stockMode === 'add' ? <Quantities model={model} onOpenSheet={onOpenSheet} /> : null}
    </StagePage>
  );
}

/**
 * Mounted while the stock mode is 'add'. Switching to 'none' and back mounts it anew, which picks
 * the listed rows afresh from the rows of that moment.
 */
function Quantities({ model: { rows }, onOpenSheet }: WizardStockStageProps) {
  const styles = useWorkbenchStyles();
  const workbench = useWorkbench();
  const busy = useWorkbenchState((state) => state.busy);
  const place = useStockPlace(rows);
  // A row stays where it is while somebody types in it.
  const [pinned, setPinned] = useState(() => stockListRowIds(rows, STOCK_LIST_CAP));
  // Pinned holds ids and no rows, so the current row is looked up on each render and an edit made
  // elsewhere shows up here.
  const byId = new Map(rows.map((row) => [row.id, row]));

  // Text equal to what the row has is no edit, so leaving a field untouched doesn't write to the
  // draft.
  function commit(id: string, stockQty: string): void {
    if (byId.get(id)?.stockQty === stockQty) return;
    workbench.editRow(id, { stockQty });
    // Text that can't be read as a number is still stored on the row, but leaves the list as it
    // is. The merge reads the latest draft because the rows of this closure date from the render
    // before the edit.
    if (readMoney(stockQty) !== null)
      setPinned((now) => mergePinnedStockRowIds(now, workbench.draft.latest().rows, STOCK_LIST_CAP));
  }

  return (
    <>
      <StockPlace {...place} />
      <OpenUnits rows={rows} units={STOCK_UNIT} />
      <Card style={{ gap: 12 }}>
        {pinned.map((id) => {
          const row = byId.get(id);
          // A pinned id can outlive its row, for instance when the product is removed from the
          // draft. It then draws nothing.
          if (!row) return null;
          const name = row.name.trim() || 'Unnamed product';
          const { levels } = rowPackaging(row);
          // The unit that stock is counted in, or else the only level there is. With Carton and
          // Bottle and no matching stock unit the result is false, and no unit name is shown, as
          // either would be a guess.
          const unit =
            levels.find(({ key }) => key === row.packaging?.stockUnitKey) ?? (levels.length === 1 && levels[0]);
          return (
            <View key={id} style={styles.between}>
              <Label numberOfLines={2} style={styles.flex}>
                {name}
              </Label>
              <Hint>{unit ? unit.name : ''}</Hint>
              <View style={{ width: 110 }}>
                <TypedField
                  compact
                  numeric
                  label={`Quantity · row ${name}`}
                  placeholder="Quantity"
                  value={row.stockQty}
                  disabled={busy || Boolean(row.publishedProductId)}
                  onCommit={(text) => commit(id, text)}
                />
              </View>
            </View>
          );
        })}
      </Card>
      {rows.length > pinned.length ? (
        <WorkbenchButton
          variant="ghost"
          title={`Open all ${formatCount(rows.length)} in table`}
          onPress={onOpenSheet}
        />
      ) : null}
    </>
  );
}
