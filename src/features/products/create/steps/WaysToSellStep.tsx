/*
 * Covers the step after pricing in two parts: a choice between one size and several, and the units
 * editor for several. Both report to the wizard, which holds the choice, any packs taken from a
 * packaging text and the handle to the editor. The editor starts from the units of the product
 * that was already saved, so it needs a product id.
 */
import { View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Icon } from '@/components/base/Icon';
import { Loaded } from '@/components/data';
import { Button, Card } from '@/components/kit';
import { withPacks } from '@/lib/catalog/unit-editing/units-draft';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout, Strong } from '../../parts';
import { MasterUnitsPricingEditor } from '../../units/editor/MasterUnitsPricingEditor';
import { useEditableUnits } from '../../units/use-editable-units';
import { QuickPackagingField } from '../packaging/QuickPackagingField';
import type { CreateWizard } from '../use-create-wizard';
import { CREATE_PRODUCT_WAYS_TO_SELL_CHIPS } from '../wizard-steps';

/**
 * A person without the update right sees only the single-size card. The packaging field depends on
 * wizard.takePacks, which is undefined without that right or when the base unit is an outermost
 * one.
 */
export function WaysToSellChoice({ wizard }: { wizard: CreateWizard }) {
  const colors = useThemeColor();
  // Packs are a change of the product, which the server takes only with that right.
  const mayAddPacks = usePermission().can('products', 'update');
  return (
    <>
      <Hint>Pick one. You can add sizes later from the product page.</Hint>
      {CREATE_PRODUCT_WAYS_TO_SELL_CHIPS.filter(({ id }) => id === 'single' || mayAddPacks).map(
        ({ id, title, body }) => (
          <Card
            key={id}
            accessibilityLabel={title}
            selected={wizard.ways === id}
            onPress={() => wizard.chooseWays(id)}
            style={layout.row}
          >
            <Icon name={id === 'single' ? 'cube-outline' : 'layers-outline'} size={28} color={colors.primary} />
            <View style={layout.fill}>
              <Strong>{title}</Strong>
              <Hint>{body}</Hint>
            </View>
            <Icon name="chevron-forward" size={18} color={colors.neutral} />
          </Card>
        ),
      )}
      {wizard.takePacks ? (
        <QuickPackagingField
          name={wizard.form.name}
          unit={wizard.form.unit?.name}
          storeId={wizard.whereabouts.home.storeId}
          onUse={wizard.takePacks}
        />
      ) : null}
    </>
  );
}

/**
 * Packs waiting in the wizard are laid over the loaded draft before the editor gets it. saveUnits
 * clears them once they are written, so a later opening starts from the stored units alone. Change
 * goes through chooseWays, which checks the editor for unsaved edits before it returns to the
 * choice.
 */
export function SizesEditor({ wizard, productId }: { wizard: CreateWizard; productId: string }) {
  const { editor, saveUnits, onUnitsSaved, chooseWays, isBusy, packs, pool } = wizard;
  return (
    <Loaded from={useEditableUnits(productId, null)} what="the units">
      {({ draft }) => (
        <MasterUnitsPricingEditor
          compact
          handle={editor}
          initialDraft={packs ? withPacks(draft, packs.levels, pool) : draft}
          onSave={(edited) => saveUnits(productId, edited)}
          onSaved={onUnitsSaved}
        >
          <View style={layout.row}>
            <Strong style={layout.fill}>Selling in different sizes</Strong>
            <Button variant="ghost" size="sm" title="Change" disabled={isBusy} onPress={() => chooseWays('ask')} />
          </View>
        </MasterUnitsPricingEditor>
      )}
    </Loaded>
  );
}
