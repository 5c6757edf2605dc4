/*
 * Shows the buy costs that were changed, in two forms: a short banner that sums them up, and a
 * full list where single ones can be excluded or included again. Both get the changes from the
 * parent and hand saving back to it, and both count as active what isn't excluded.
 */
import { StyleSheet, View } from 'react-native';
import { Banner, Button } from '@/components/kit';
import { LongList, RowText } from '@/components/kit/LongList';
import { Hint, Label } from '@/components/kit/Words';
import { formatCents } from '@/lib/pricing/session/money-cells';
import type { BuyCostChange } from '@/lib/pricing/session/saving';
import { Foot, usePriceText } from './parts';

/**
 * How many units the banner spells out before it just counts the rest.
 */
const NAMED = 3;

interface CostsProps {
  changes: readonly BuyCostChange[];
  saving: boolean;
  onSave(): void;
}

/** Over the new prices, where costs are changed too. */
export function BuyCostBanner({ changes, saving, onSave, isAlone }: CostsProps & { isAlone: boolean }) {
  const priceText = usePriceText();
  // Excluded changes are neither named nor counted as updates, but they stay in the total: five
  // changes with one excluded read as "4 of 5 units".
  const active = changes.filter(({ excluded }) => !excluded);
  const named = active
    .slice(0, NAMED)
    .map(({ row, proposedBuyCostCents }) => `${row.name} (${row.unit_label}): ${priceText(proposedBuyCostCents)}`);
  // With five active changes three are named and "+2 more" follows. With three or fewer nothing is
  // added.
  const more = active.length > NAMED ? [`+${active.length - NAMED} more`] : [];
  // The banner has its own save button just when isAlone is set and something is active.
  return (
    <Banner title={`Buy cost updates (${active.length} of ${changes.length} units)`}>
      <Hint numberOfLines={2}>{[...named, ...more].join(' · ')}</Hint>
      {isAlone && active.length > 0 ? (
        <Button
          size="sm"
          title={`Save cost updates (${active.length})`}
          accessibilityLabel={`Save ${active.length} cost updates`}
          disabled={saving}
          onPress={onSave}
          style={styles.save}
        />
      ) : null}
    </Banner>
  );
}

interface BuyCostCardProps extends CostsProps {
  onToggle(key: string): void;
  onBack(): void;
}

/** Where nothing but costs was typed. */
export function BuyCostCard({ changes, saving, onSave, onToggle, onBack }: BuyCostCardProps) {
  const priceText = usePriceText();
  // The list below gets all changes and not just the active ones, or an excluded unit would vanish
  // along with its "Include" button. When every change is excluded the count is 0 and saving is
  // disabled.
  const active = changes.filter(({ excluded }) => !excluded).length;
  return (
    <>
      <LongList
        rows={changes}
        keyOf={({ row }) => row.key}
        header={
          <View style={styles.head}>
            <Label role="heading">Buy cost changes</Label>
            <Hint>{`${active} active · ${changes.length - active} excluded`}</Hint>
          </View>
        }
        renderRow={({ row, originalBuyCostCents, proposedBuyCostCents, excluded }) => (
          <View style={styles.row}>
            <View style={styles.grow}>
              <Label numberOfLines={1}>{row.name}</Label>
              <Hint>{[row.unit_label, row.sku].filter(Boolean).join(' · ')}</Hint>
            </View>
            <RowText tone={excluded ? 'neutral' : 'neutralStrong'}>
              {`${formatCents(originalBuyCostCents) || '—'} → ${priceText(proposedBuyCostCents)}`}
            </RowText>
            <Button
              size="sm"
              variant="ghost"
              title={excluded ? 'Include' : 'Exclude'}
              accessibilityLabel={`${excluded ? 'Include' : 'Exclude'} ${row.name} ${row.unit_label} cost update`}
              onPress={() => onToggle(row.key)}
            />
          </View>
        )}
      />
      <Foot
        title={`${active} new ${active === 1 ? 'cost' : 'costs'}`}
        back={{ title: 'Back', disabled: saving, onPress: onBack }}
        next={{
          title: `Save (${active})`,
          accessibilityLabel: `Save ${active} cost changes`,
          disabled: active === 0,
          loading: saving,
          onPress: onSave,
        }}
      />
    </>
  );
}

/**
 * A minWidth of 0 lets the name column shrink below its text, so that a long name is cut to its
 * one line.
 */
const styles = StyleSheet.create({
  save: { alignSelf: 'flex-start', marginTop: 6 },
  head: { gap: 2, padding: 14 },
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 14,
    paddingVertical: 8,
  },
  grow: { flexGrow: 1, flexShrink: 1, flexBasis: 160, minWidth: 0 },
});
