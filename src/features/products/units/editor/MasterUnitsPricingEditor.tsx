import { Banner, FORM_SCREEN_WIDE_MAX_WIDTH, FormScreenLayout } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { unpricedPacksOf, withFollowingCosts } from '@/lib/catalog/unit-editing/units-draft';
import type { KeptPrice } from '@/lib/catalog/what-stays';
import { moneyWithSign } from '@/lib/money';
import { layout } from '../../parts';
import { type UnitsFormProps, useUnitsForm } from '../use-units-form';
import { EditorFooter } from './EditorFooter';
import { UnitCards } from './UnitCards';

interface MasterUnitsPricingEditorProps extends UnitsFormProps {
  outletPrices?: ReadonlyMap<string, number>;
  /** The unit whose fields are open at first; by default the base unit. */
  openUnitId?: string;
  openPrice?: KeptPrice['kind'];
  /** Grows when somebody is led to that unit in the open form. */
  led?: number;
  /** As a step of a new product, whose screen has the buttons. */
  compact?: boolean;
}

export function MasterUnitsPricingEditor({
  outletPrices,
  openUnitId,
  openPrice,
  led,
  compact = false,
  ...props
}: MasterUnitsPricingEditorProps) {
  const { sign, currencyCode: currency } = useOutletMoney();
  const { form, setForm, openedForm, hasSaved, footer } = useUnitsForm(props, () => props.initialDraft, {
    toDraft: (draft) => ({ ...draft, currency }),
  });
  // A new product's packs are in no till yet.
  const unpriced = hasSaved || compact ? [] : unpricedPacksOf(props.initialDraft, outletPrices);
  return (
    <FormScreenLayout
      embedded
      maxWidth={FORM_SCREEN_WIDE_MAX_WIDTH}
      contentStyle={layout.stack}
      footer={compact ? null : <EditorFooter {...footer} />}
    >
      {props.children}
      {unpriced.map(({ name, chargedCents }) => (
        <Banner key={name} tone="warning">
          {`${name} has no price yet, so the till charges ${moneyWithSign(sign, chargedCents / 100)} for it, as for one ${props.initialDraft.base.name}. Save to give it the price shown below.`}
        </Banner>
      ))}
      <UnitCards
        draft={{ ...form, currency }}
        outletPrices={outletPrices}
        openUnitId={openUnitId}
        openPrice={openPrice}
        led={led}
        isNewProduct={compact}
        disabled={footer.isSaving}
        onChange={(draft) => setForm(withFollowingCosts(draft, openedForm))}
      />
    </FormScreenLayout>
  );
}
