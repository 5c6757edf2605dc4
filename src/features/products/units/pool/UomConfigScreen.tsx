/*
 * Shows the pool of shared units and, when the route names a product, that product's own units
 * above it. useUomConfig holds the draft: rows change it, pool cards add to it, and the footer
 * saves it. The product and the pool load separately, so either can be shown while the other is
 * still on its way. Creating a shared unit happens in a sheet that reloads the pool, not in the
 * product's draft.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { useKeptPrices } from '@/components/catalog/use-kept-prices';
import { WhatStaysBanner } from '@/components/catalog/WhatStays';
import { Loaded } from '@/components/data';
import { Button, Card, FilterChip, FORM_SCREEN_WIDE_MAX_WIDTH, FormScreenLayout, StatusBadge } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useLeaveQuestion } from '@/components/navigation/use-leave-question';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import { useRouteText } from '@/components/stock/use-route-text';
import { unitsRouteParams } from '@/lib/catalog/product-routes';
import type { GlobalUnitChoice } from '@/lib/catalog/unit-editing/unit-choices';
import { parseOptionalCostCents } from '@/lib/money/typed-amount';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout, Strong } from '../../parts';
import { EditorFooter } from '../editor/EditorFooter';
import { KeptPrices } from '../KeptPrices';
import { fieldRow, MoneyField, NumberField } from '../NumberField';
import { UNSAVED_UNITS } from '../unless-unsaved';
import { useSizeField } from '../use-size-field';
import { NewUnitSheet } from './NewUnitSheet';
import { type StackDraft, useUomConfig } from './use-uom-config';

/** The shared units; opened for a product, also the way to give it some of them. */
export function UomConfigScreen() {
  // Without a product in the route the screen lists the shared units alone. The id is also the key
  // of UomConfig, so going to another product mounts it anew and no draft or open sheet carries
  // over.
  const productId = useRouteText('productId');
  return (
    <NeedsStockRight title="Units" anyOf={['products:update']} refusal="Ask a manager to change units.">
      <UomConfig key={productId} productId={productId} />
    </NeedsStockRight>
  );
}

/**
 * Joins the draft from useUomConfig with the prices kept for this product. It sits inside
 * NeedsStockRight, so these hooks run once that component renders its children.
 */
function UomConfig({ productId }: { productId?: string }) {
  const colors = useThemeColor();
  const goBack = useSafeBackHandler();
  const config = useUomConfig(productId);
  // Kept apart from the draft: opening or closing the sheet does not count as an unsaved change.
  const [isCreating, setIsCreating] = useState(false);
  const { pool, product, stack } = config;
  const { storeId } = useOutletMoney();
  const context = { kind: 'store', storeId, merchantId: null } as const;
  // A hook cannot be skipped, so without a product it gets null as its context, and the banner is
  // left out below.
  const kept = useKeptPrices(productId ? context : null, productId ?? '');
  // Asks before leaving just while the draft differs, so an untouched screen closes at once.
  useLeaveQuestion({ isAsked: config.isChanged, message: UNSAVED_UNITS });
  // The footer and the adding of pool cards both wait for product.data, as there is nothing to add
  // to or save before that. While the name loads, the subtitle is a single space instead of
  // nothing. Following a kept price reloads the product, whereas changing one opens the product's
  // units at that unit.
  return (
    <FormScreenLayout
      title="Units"
      subtitle={productId ? (product.data?.productName ?? ' ') : 'Shared by every product'}
      onBack={goBack}
      maxWidth={FORM_SCREEN_WIDE_MAX_WIDTH}
      footer={
        product.data ? (
          <EditorFooter isSaving={config.isSaving} isChanged={config.isChanged} onSave={config.save} />
        ) : null
      }
    >
      <View style={layout.stack}>
        {productId && kept.length > 0 ? (
          <WhatStaysBanner
            context={context}
            productId={productId}
            kept={kept}
            onChangeUnit={(unit) =>
              router.push({ pathname: '/product/[id]/units', params: unitsRouteParams(productId, null, null, unit) })
            }
            onFollowed={product.retry}
          />
        ) : null}
        {productId ? (
          <Loaded from={product} what="the product’s units">
            {({ baseUomId }) => (
              <>
                <SectionHeading>Units of this product</SectionHeading>
                <Hint>For every outlet without a price of its own</Hint>
                {stack.map((unit) => (
                  <StackRow key={unit.uom_id} unit={unit} isBase={unit.uom_id === baseUomId} config={config} />
                ))}
                {stack.length === 0 ? <Hint>It has none yet. Choose one below.</Hint> : null}
              </>
            )}
          </Loaded>
        ) : null}
        <View style={layout.row}>
          <View style={layout.fill}>
            <SectionHeading>{productId ? 'Add a unit' : 'Shared units'}</SectionHeading>
          </View>
          <Button
            size="sm"
            variant="outline"
            title="New unit"
            icon={<Icon name="add" size={16} color={colors.primary} />}
            onPress={() => setIsCreating(true)}
          />
        </View>
        <Loaded from={pool} what="the units">
          {(units) => (
            <View style={styles.pool}>
              {units.map((unit) => (
                <PoolCard
                  key={unit.id}
                  unit={unit}
                  isUsed={stack.some(({ uom_id }) => uom_id === unit.id)}
                  onAdd={product.data ? () => config.add(unit) : undefined}
                />
              ))}
            </View>
          )}
        </Loaded>
      </View>
      {isCreating ? <NewUnitSheet onClose={() => setIsCreating(false)} onCreated={pool.retry} /> : null}
    </FormScreenLayout>
  );
}

/**
 * A card can be pressed only if the unit is not yet in the product and onAdd was given; in the
 * plain list of shared units it just informs. A unit without an abbreviation shows its name in the
 * badge, and one without a type is called General.
 */
function PoolCard({ unit, isUsed, onAdd }: { unit: GlobalUnitChoice; isUsed: boolean; onAdd?(): void }) {
  const colors = useThemeColor();
  return (
    <Card
      selected={isUsed}
      accessibilityLabel={isUsed ? `${unit.name}, in this product` : `Add ${unit.name}`}
      onPress={isUsed ? undefined : onAdd}
      style={styles.card}
    >
      <View style={layout.row}>
        <Strong numberOfLines={1} style={layout.fill}>
          {unit.name}
        </Strong>
        {isUsed ? <Icon name="checkmark-circle" size={18} color={colors.primary} /> : null}
      </View>
      <View style={layout.row}>
        <StatusBadge label={unit.abbr || unit.name} />
        <Hint numberOfLines={1} style={layout.fill}>
          {unit.type || 'General'}
        </Hint>
      </View>
    </Card>
  );
}

/**
 * Independent flags: a press flips one of them and sends just that field to config.change. The
 * const assertion keeps the flag names literal, so unit[flag] is type-checked against the draft.
 */
const SWITCHES = [
  { flag: 'allow_buying', label: 'Bought' },
  { flag: 'warehouse_enabled', label: 'In warehouses' },
  { flag: 'allow_selling', label: 'Sold' },
  { flag: 'pos_enabled', label: 'At the till' },
  { flag: 'marketplace_enabled', label: 'Online' },
] as const;

/**
 * Kept apart from the switches because a press calls makeDefault with the unit and the flag, not
 * with a flipped value. Pressing a chip that is already selected therefore sends the same request
 * again.
 */
const DEFAULTS = [
  { flag: 'is_default_pos', label: 'Till default' },
  { flag: 'is_default_marketplace', label: 'Online default' },
] as const;

/**
 * The default covers a unit that has no earlier price, for which priceBefore may give undefined.
 */
const centsOf = (price = '') => parseOptionalCostCents(price).cents;

function StackRow({
  unit,
  isBase,
  config,
}: {
  unit: StackDraft;
  isBase: boolean;
  /**
   * Taken from the hook itself, so the row follows whatever useUomConfig returns.
   */
  config: ReturnType<typeof useUomConfig>;
}) {
  const { uom_id: id, name } = unit;
  // What was loaded for the product, as opposed to unit, which holds the draft being edited. It
  // can be undefined, hence the fallbacks where tiers and outlet prices are read.
  const stored = config.product.data;
  // Called for the base unit too, since hooks must run on each render; the size field and its turn
  // button are then simply not shown. If the base unit is not found in the stack, the wording
  // falls back to "base unit".
  const size = useSizeField({
    name,
    baseName: config.stack.find(({ uom_id }) => uom_id === stored?.baseUomId)?.name ?? 'base unit',
    qty: unit.factor,
    onChange: (factor) => config.change(id, { factor }),
  });
  // Remove is offered for units that are not saved yet; a saved one has no such button here.
  // KeptPrices gets the typed price beside the earlier one, and this unit's share of the tiers: a
  // tier without a unit id belongs to the base unit, so it shows on that row and no other.
  return (
    <Card style={layout.stack}>
      <View style={layout.row}>
        <View style={layout.fill}>
          <Strong>{name}</Strong>
          {isBase ? <Hint>Base unit: stock is counted in it</Hint> : null}
        </View>
        {unit.isSaved ? null : (
          <Button
            size="sm"
            variant="ghost"
            title="Remove"
            accessibilityLabel={`Remove ${name}`}
            onPress={() => config.remove(id)}
          />
        )}
      </View>
      <View style={fieldRow}>
        {isBase ? null : <NumberField {...size.field} />}
        <MoneyField
          label="Sell price"
          accessibilityLabel={`Sell price of one ${name}`}
          value={unit.price}
          onChangeText={(price) => config.change(id, { price })}
        />
      </View>
      {!isBase && size.turn ? <Button size="sm" variant="ghost" style={styles.turn} {...size.turn} /> : null}
      <KeptPrices
        cents={centsOf(unit.price)}
        beforeCents={centsOf(config.priceBefore(id))}
        costCents={unit.buy_cost_cents}
        tiers={stored?.tiers.filter(({ uomId }) => (uomId || stored.baseUomId) === id) ?? []}
        outletCents={stored?.outletPrices.get(id)}
      />
      <View role="group" accessibilityLabel={`How ${name} is used`} style={layout.wrap}>
        {SWITCHES.map(({ flag, label }) => (
          <FilterChip
            key={flag}
            label={label}
            selected={Boolean(unit[flag])}
            onPress={() => config.change(id, { [flag]: !unit[flag] })}
          />
        ))}
        {DEFAULTS.map(({ flag, label }) => (
          <FilterChip
            key={flag}
            label={label}
            selected={Boolean(unit[flag])}
            onPress={() => config.makeDefault(id, flag)}
          />
        ))}
      </View>
    </Card>
  );
}

/**
 * Pool cards start at 150 wide, grow to fill their line and stop at 260, so a lone card on the
 * last line does not stretch across the screen.
 */
const styles = StyleSheet.create({
  pool: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  card: { flexGrow: 1, flexBasis: 150, maxWidth: 260, gap: 8 },
  turn: { alignSelf: 'flex-start' },
});
