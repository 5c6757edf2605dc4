/*
 * Reads sizes and packs out of a typed product name and offers two shortcuts: setting up the pack
 * sizes found, and rewriting the name in the chosen style. Everything except the style is derived
 * anew from the props on each render. Changes go back to the parent through the callbacks.
 */
import { View } from 'react-native';
import { FilterChip } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { type PackagingPlanSummary, typedPackagingPlan } from '@/lib/intake/evidence';
import { NAME_STYLES, suggestNameForStyle } from '@/lib/intake/name-styles';
import { readNamePackaging } from '@/lib/intake/packaging-text';
import { Hint, layout } from '../../parts';
import { useNameStyle } from './use-name-style';

interface NamePackagingHintProps {
  name: string;
  /** The product's base unit. */
  unit?: string;
  /** The pack that is set up already. */
  used: PackagingPlanSummary | null;
  /**
   * Receives the whole suggested name, which is meant to replace the typed one.
   */
  onNameChange: (name: string) => void;
  /** Left out where no packs can be set up. */
  onUsePackaging?: (plan: PackagingPlanSummary) => void;
}

/** Under a name that tells a size or a pack: "Orange Juice 12 x 1L". */
export function NamePackagingHint({ name, unit, used, onNameChange, onUsePackaging }: NamePackagingHintProps) {
  const [style, setStyle] = useNameStyle();
  const { candidates, single } = readNamePackaging(name);
  // This first reading ignores the base unit, so whether the hint appears depends on the name
  // alone.
  if (!candidates.length && !single) return null;
  // The second reading takes the unit into account, and its first candidate is used for the plan.
  // Without a candidate the plan is null and the pack chip is left out, while the style choice
  // stays.
  const [best] = readNamePackaging(name, { unit }).candidates;
  const plan = best ? typedPackagingPlan(best.text, unit) : null;
  // When there is no suggestion, a short hint takes its place and says whether names are kept as
  // typed or already fit.
  const suggestion = suggestNameForStyle(name, style, unit);
  return (
    <View style={layout.tight}>
      {plan && onUsePackaging ? (
        <View style={layout.wrap}>
          <FilterChip
            label={`⚡ Found ${plan.label} in the name · Set up pack sizes`}
            accessibilityLabel={`Set up pack sizes ${plan.label}`}
            selected={used?.label === plan.label}
            onPress={() => onUsePackaging(plan)}
            style={{ maxWidth: '100%' }}
          />
        </View>
      ) : null}
      <View style={layout.wrap}>
        {suggestion ? (
          <FilterChip
            label={`Suggested name: ${suggestion}`}
            accessibilityLabel={`Use suggested name ${suggestion}`}
            onPress={() => onNameChange(suggestion)}
            style={{ maxWidth: '100%' }}
          />
        ) : (
          <Hint>{style === 'original' ? 'Names stay as typed.' : 'The name already fits this style.'}</Hint>
        )}
        <FilterSelect label="Style" value={style} options={NAME_STYLES} onChange={setStyle} />
      </View>
    </View>
  );
}
