/*
 * Shows the units editor filled from a preset, so it can be looked at without a product. The draft
 * comes from the preset alone, and saving is answered on the spot.
 */
import { StyleSheet } from 'react-native';
import { FORM_SCREEN_WIDE_MAX_WIDTH, FormScreenLayout } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { getPresetById } from '@/lib/catalog/unit-editing/presets';
import { draftFromPreset } from '@/lib/catalog/unit-editing/units-draft';
import { MasterUnitsPricingEditor } from './editor/MasterUnitsPricingEditor';

/**
 * The lookup may find nothing; the screen then keeps its header and has an empty body.
 */
const DEMO = getPresetById('mineral-water');

/** The editor on made-up units. It stores nothing. */
export default function UnitsPricingPreviewScreen() {
  // Every save gets the status of a successful one, so the editor behaves as it would after a real
  // save.
  return (
    <FormScreenLayout
      title="Units & pricing"
      subtitle="Design-review demo"
      onBack={useSafeBackHandler()}
      maxWidth={FORM_SCREEN_WIDE_MAX_WIDTH}
      scrollable={false}
      contentStyle={styles.body}
    >
      {DEMO ? (
        <MasterUnitsPricingEditor
          initialDraft={draftFromPreset(DEMO, [])}
          onSave={async () => ({ status: 'confirmed' })}
        />
      ) : null}
    </FormScreenLayout>
  );
}

const styles = StyleSheet.create({ body: { flex: 1, maxWidth: '100%' } });
