/*
 * Lets the user choose how product names are written and previews the effect on some rows. The
 * chosen style is kept in the draft: pressing a chip calls setNameStyle, and the preview and the
 * collision count are worked out again from the draft's rows and style. The business profile
 * serves to tell which style is usual and selects nothing here.
 */
import { View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Card, FilterChip } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { NAME_STYLES } from '@/lib/intake/name-styles';
import { resolveEffectiveProfile } from '@/lib/intake/profile';
import {
  countNameStyleCollisions,
  defaultNameStyleForProfile,
  namedRows,
  nameStylePreviewRows,
} from '@/lib/intake/wizard-steps';
import { formatCount } from '@/lib/text/count';
import { useWorkbenchStyles, WorkbenchButton } from '../../kit';
import { useWorkbench, useWorkbenchState } from '../../workbench';
import { StagePage } from '../StagePage';
import type { IntakeWizardModel } from '../use-intake-wizard';

export function WizardNamesStage({ model, onOpenTable }: { model: IntakeWizardModel; onOpenTable: () => void }) {
  const { draft, wizard } = model;
  const { rows, nameStyle } = draft;
  const styles = useWorkbenchStyles();
  const { setNameStyle } = useWorkbench();
  const businessProfile = useWorkbenchState((state) => state.businessProfile);
  // Brings together the profile known to the workbench and the one held by the wizard. If none
  // results, the hint leaves out its second sentence and trim removes the space before it.
  const profile = resolveEffectiveProfile(businessProfile, wizard.profile);
  const usual = defaultNameStyleForProfile(profile);
  // Falls back to the style's raw value if the list has no entry for it, so the hint still names
  // something.
  const usualLabel = NAME_STYLES.find(({ value }) => value === usual)?.label ?? usual;
  const shown = nameStylePreviewRows(rows, nameStyle);
  // Counts all rows that can be previewed, not just those shown. With 120 of them and 8 shown, the
  // card reads "8 of 120" and the button offers 112 more; at zero a dash takes the number's place.
  const eligible = namedRows(rows).length;
  // Worked out for the style now chosen, so the notice can come and go as chips are pressed.
  const collisions = countNameStyleCollisions(rows, nameStyle);
  return (
    <StagePage
      title="Product names"
      hint={`Choose how names appear online. ${profile ? `Default for ${profile} sellers: ${usualLabel}.` : ''}`.trim()}
    >
      <View role="radiogroup" aria-label="Name style" style={styles.wrap}>
        {NAME_STYLES.map(({ value, label }) => (
          <FilterChip key={value} label={label} selected={value === nameStyle} onPress={() => setNameStyle(value)} />
        ))}
      </View>
      {collisions ? (
        <Hint aria-live="polite">
          {`${collisions} name${collisions === 1 ? '' : 's'} would collide; those rows keep pack size in the name so they stay distinct.`}
        </Hint>
      ) : null}
      <Card style={{ gap: 12 }}>
        <Hint>{`Preview · ${shown.length} of ${eligible ? formatCount(eligible) : '—'}`}</Hint>
        {shown.map(({ row, after }) => {
          // A row without an original name takes the new one for both, which leaves a single line.
          // Trimming keeps spaces around the old name from passing for a change.
          const before = row.originalName?.trim() ?? after;
          return (
            <View key={row.id}>
              {before === after ? null : (
                <Text numberOfLines={1} style={styles.muted}>
                  {before}
                </Text>
              )}
              <Label numberOfLines={2}>{after}</Label>
            </View>
          );
        })}
        {shown.length ? null : <Hint>Add products to see a name preview.</Hint>}
      </Card>
      {eligible > shown.length ? (
        <WorkbenchButton
          variant="ghost"
          title={`Open ${formatCount(eligible - shown.length)} more in table`}
          onPress={onOpenTable}
        />
      ) : null}
    </StagePage>
  );
}
