/*
 * Lets somebody choose how most products are sold, and keeps that choice in two places. A press
 * goes to select, which first changes the open draft through takeProfile and then, for people with
 * the right to manage the business profile, saves it for the business and copies it into the
 * workbench store. The checked row follows the draft's wizard state and doesn't wait for the save.
 */
import { useState } from 'react';
import { ActivityIndicator } from 'react-native';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { Hint } from '@/components/kit/Words';
import type { IntakeProfile } from '@/lib/intake/row-problems';
import { INTAKE_PROFILES } from '@/lib/intake/wizard-steps';
import { messageOr } from '@/lib/values/error-message';
import { saveIntakeProfile } from '@/services/catalog/intake/api';
import { useThemeColor } from '@/theme/theme-store';
import { useWorkbench, useWorkbenchState } from '../../workbench';
import { StagePage } from '../StagePage';
import { type IntakeWizardModel, takeProfile } from '../use-intake-wizard';

export function WizardProfileStage({ model }: { model: IntakeWizardModel }) {
  const colors = useThemeColor();
  const workbench = useWorkbench();
  const { canManageBusinessProfile } = useWorkbenchState(({ rights }) => rights);
  // Counts the saves under way, since two quick presses overlap: 0, 1, 2, then 1 when the first
  // ends. The spinner stays until the count is back at 0; a plain flag would drop it after the
  // first.
  const [saving, setSaving] = useState(0);
  const [syncNote, setSyncNote] = useState('');

  async function select(profile: IntakeProfile): Promise<void> {
    takeProfile(workbench, profile);
    // By now the draft has the choice, so without the right there is nothing left to do.
    if (!canManageBusinessProfile) return;
    setSaving((saves) => saves + 1);
    setSyncNote('');
    try {
      await saveIntakeProfile(workbench.merchantId, profile);
      // The store learns of the profile once the save has gone through. After a failure it still
      // holds the former one, while the draft keeps the new pick and the note says so.
      workbench.store.setState({ businessProfile: profile });
    } catch (error) {
      setSyncNote(
        `Your choice holds for this draft. ${messageOr(error, 'It could not be saved for the business yet.')}`,
      );
    } finally {
      setSaving((saves) => saves - 1);
    }
  }

  return (
    <StagePage
      title="How do you sell most of these products?"
      hint={
        canManageBusinessProfile
          ? 'This sets which steps you see later. Everyone in this business shares this choice.'
          : 'This sets which steps you see later. Owners and managers save the choice for everyone; your pick here applies to this draft.'
      }
    >
      {syncNote ? <Hint aria-live="polite">{syncNote}</Hint> : null}
      <RadioRows label="How most products are sold">
        {INTAKE_PROFILES.map(({ value, title, hint }) => (
          <RadioRow
            key={value}
            label={title}
            hint={hint}
            checked={model.wizard.profile === value}
            onPress={() => void select(value)}
          />
        ))}
      </RadioRows>
      {saving ? <ActivityIndicator accessibilityLabel="Saving" color={colors.primary} /> : null}
    </StagePage>
  );
}
