/*
 * Shows and edits how a product is packed together with its cost, price and opening stock. The
 * levels that `rowPackaging` derives from the row decide the layout: with more than one, each
 * amount gets a choice of the unit it is meant for, and each level gets a block with its own name
 * and selling price. No edit is held here; committed text goes through the workbench, and the row
 * comes back as a prop with the new values.
 */
import { View } from 'react-native';
import { Text } from '@/components/base/Text';
import { FilterChip } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { IS_SAME_UNIT } from '@/lib/catalog/following-costs';
import { editIntakeRow, packagingWith } from '@/lib/intake/editing';
import { packagingEvidence } from '@/lib/intake/evidence';
import type { PackagingLevel } from '@/lib/intake/packaging';
import type { BulkProductRow } from '@/lib/intake/row';
import { levelAmounts, rowPackaging } from '@/lib/intake/row-packaging';
import { bulkRowHasWarning } from '@/lib/intake/row-problems';
import type { SaidKind } from '@/lib/intake/said';
import { fieldAmount } from '@/lib/money';
import { editorCurrencySign } from '@/lib/money/typed-amount';
import { useThemeColor } from '@/theme/theme-store';
import { ReadingChips, TypedField, UnitChoice, useWorkbenchStyles, WorkbenchButton } from '../kit';
import { useWorkbench, useWorkbenchState } from '../workbench';

interface SectionProps {
  row: BulkProductRow;
  disabled: boolean;
}

/** How the product is packed, and what it costs and sells for in each unit. */
export function PackagingSection({ row, disabled }: SectionProps) {
  const colors = useThemeColor();
  const styles = useWorkbenchStyles();
  const workbench = useWorkbench();
  // Without this right the opening stock, its location and its unit are left out altogether, not
  // just disabled.
  const canAdjustStock = useWorkbenchState(({ rights }) => rights.canAdjustStock);
  const { packaging } = row;
  // `needsChoice` brings up the Packet and Bag chips while the row can be edited. They pass an
  // updater, so `packagingWith` works on the row as it is when pressed and not on the one rendered
  // here.
  const { levels, needsChoice, error } = rowPackaging(row);
  // Also picks the warning's wording: a pack's cost and price may be meant for different units, so
  // it gets the text on units, while a single unit is simply told that it costs more than it sells
  // for.
  const isPack = levels.length > 1;
  // Stock of '0' is shown as an empty field, and clearing the field stores '0' again. Cost and
  // price keep the difference: a cleared one is stored as an empty string, and a typed '0' stays
  // visible.
  const amount = (name: 'cost' | 'price' | 'stockQty', label: string) => (
    <TypedField
      label={label}
      numeric
      value={name === 'stockQty' && row.stockQty === '0' ? '' : row[name]}
      disabled={disabled}
      onCommit={(text) => workbench.editRow(row.id, { [name]: text || (name === 'stockQty' ? '0' : '') })}
    />
  );
  // With a single level there is nothing to choose between, so no control is drawn. `kind` tells
  // `setAmountUnit` which of the three amounts the chosen level belongs to.
  const choice = (label: string, kind: SaidKind, selected?: string) =>
    isPack ? (
      <UnitChoice
        label={label}
        plan={levels}
        selected={selected}
        disabled={disabled}
        onSelect={(level) => workbench.setAmountUnit(row, kind, level)}
      />
    ) : null;
  const evidence = packaging ? packagingEvidence(packaging) : '';
  // The pack field shows the packaging's text, or its single unit if that text is empty; `row.uom`
  // is used only for a row without packaging.
  return (
    <>
      <SectionHeading inCard>Pack and prices</SectionHeading>
      <TypedField
        label="Pack size or unit"
        placeholder="12 x 1L, or Bottle"
        value={packaging ? packaging.text || (packaging.singleUnit ?? '') : row.uom}
        disabled={disabled}
        onCommit={(text) => workbench.setPackagingText(row, text)}
      />
      {evidence ? <Text style={styles.muted}>{evidence}</Text> : null}
      {error ? <Text style={styles.muted}>{error}</Text> : null}
      {packaging?.issues?.map((issue) => (
        <Text key={issue} style={styles.muted}>
          {issue}
        </Text>
      ))}
      {disabled ? null : <ReadingChips row={row} styles={styles} onApply={workbench.applyReading} />}
      {needsChoice && !disabled ? (
        <View style={styles.wrap}>
          {(['Packet', 'Bag'] as const).map((packetChoice) => (
            <FilterChip
              key={packetChoice}
              label={`Counted in ${packetChoice.toLowerCase()}s`}
              onPress={() =>
                workbench.editRow(row.id, (now) =>
                  editIntakeRow(now, { packaging: packagingWith(now, { packetChoice }) }),
                )
              }
            />
          ))}
        </View>
      ) : null}
      <View style={styles.twoUp}>
        {amount('cost', `Cost · ${editorCurrencySign(row.currency)}`)}
        {amount('price', `Selling price · ${editorCurrencySign(row.currency)}`)}
      </View>
      {choice('Cost is for one', 'cost', packaging?.costUnitKey)}
      {choice('Price is for one', 'price', packaging?.priceUnitKey)}
      {bulkRowHasWarning(row) ? (
        <Text style={[styles.muted, { color: colors.warningStrong }]}>
          {isPack ? IS_SAME_UNIT : 'Costs more than it sells for.'}
        </Text>
      ) : null}
      {isPack
        ? levels.map((level) => <LevelBlock key={level.key} row={row} level={level} disabled={disabled} />)
        : null}
      {canAdjustStock ? (
        <>
          <View style={styles.twoUp}>
            {amount('stockQty', 'Opening stock')}
            <TypedField
              label="Where it lies"
              placeholder="Floor"
              value={row.openingStockLocation}
              disabled={disabled}
              onCommit={(text) => workbench.editRow(row.id, { openingStockLocation: text })}
            />
          </View>
          {choice('Stock is counted in', 'stock', packaging?.stockUnitKey)}
        </>
      ) : null}
    </>
  );
}

/**
 * `fieldAmount` is given hundredths, so 2.5 goes in as 250. An unknown amount becomes an empty
 * string, which the cost below turns into a dash and the price field shows as blank.
 */
const money = (amount: number | null, currency?: string) =>
  amount === null ? '' : fieldAmount(amount * 100, currency);

/** One unit of the pack: its name, and its own selling price where the calculated one doesn't do. */
function LevelBlock({ row, level, disabled }: SectionProps & { level: PackagingLevel }) {
  const styles = useWorkbenchStyles();
  // `setOwnPrice` with a text sets this unit's own price; called without one, it is the way back
  // to the calculated price.
  const { editRow, setOwnPrice } = useWorkbench();
  // Names are stored by `key`. A rename copies the present names and replaces just this entry, so
  // the other units keep theirs, and it sets `confirmed` to false because the packaging has
  // changed. A factor of 1 is labelled as the smallest unit, 12 as "Factor 12".
  const { key, name, factor } = level;
  // A price typed for this unit is shown exactly as stored in `sellOverrides`; otherwise the field
  // shows `sell`, formatted. `margin` is null where there is none to show, and 33.333 reads "33.3%
  // margin".
  const { cost, sell, edited, margin } = levelAmounts(row, level);
  return (
    <View style={styles.level}>
      <View style={styles.between}>
        <Text style={styles.tag}>{factor === 1 ? 'Smallest unit' : `Factor ${factor}`}</Text>
        {margin === null ? null : <Text style={styles.muted}>{`${margin.toFixed(1)}% margin`}</Text>}
      </View>
      <TypedField
        label="Unit name"
        value={name}
        disabled={disabled}
        onCommit={(text) =>
          editRow(row.id, (now) =>
            editIntakeRow(now, {
              packaging: packagingWith(now, { names: { ...now.packaging?.names, [key]: text }, confirmed: false }),
            }),
          )
        }
      />
      <View style={styles.twoUp}>
        <View style={[styles.flex, { gap: 4 }]}>
          <Text style={styles.muted}>{`Cost · ${editorCurrencySign(row.currency)}`}</Text>
          <Text style={[styles.body, { paddingVertical: 8 }]}>{money(cost, row.currency) || '—'}</Text>
        </View>
        <TypedField
          label={`Sell · ${editorCurrencySign(row.currency)}${edited ? ' · edited' : ''}`}
          numeric
          value={row.packaging?.sellOverrides?.[key] ?? money(sell, row.currency)}
          disabled={disabled}
          onCommit={(text) => setOwnPrice(row, key, text)}
        />
      </View>
      {edited && !disabled ? (
        <WorkbenchButton variant="ghost" title="Use calculated price" onPress={() => setOwnPrice(row, key)} />
      ) : null}
    </View>
  );
}
