import { FORM_SCREEN_WIDE_MAX_WIDTH, FormScreenLayout } from '@/components/kit';
import { layout } from '../../parts';
import { type UnitsFormProps, useUnitsForm } from '../use-units-form';
import { EditorFooter } from './EditorFooter';
import { UnitCards } from './UnitCards';

interface MasterUnitsPricingEditorProps extends UnitsFormProps {
  outletPrices?: ReadonlyMap<string, number>;
  /** As a step of a new product, whose screen has the buttons. */
  compact?: boolean;
}

export function MasterUnitsPricingEditor({ outletPrices, compact = false, ...props }: MasterUnitsPricingEditorProps) {
  const { form, setForm, footer } = useUnitsForm(props, () => props.initialDraft, { toDraft: (draft) => draft });
  return (
    <FormScreenLayout
      embedded
      maxWidth={FORM_SCREEN_WIDE_MAX_WIDTH}
      contentStyle={layout.stack}
      footer={compact ? null : <EditorFooter {...footer} />}
    >
      {props.children}
      <UnitCards
        draft={form}
        outletPrices={outletPrices}
        isNewProduct={compact}
        disabled={footer.isSaving}
        onChange={setForm}
      />
    </FormScreenLayout>
  );
}
