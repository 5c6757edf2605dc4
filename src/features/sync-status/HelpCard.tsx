import { router } from 'expo-router';
import type { ReactNode } from 'react';
import { View } from 'react-native';
import { LinkRow } from '@/components/kit/LinkRow';
import { useSyncQueueIndicator } from '@/components/status/use-sync-queue-indicator';
import { openQuickFixAssistant, useQuickFixStore } from '@/stores/quick-fix-store';
import { openDeviceSyncRecoveryWizard } from '@/stores/sync-attention-store';
import { SectionCard } from './SectionCard';

function openQuickFix(): void {
  if (!openDeviceSyncRecoveryWizard()) openQuickFixAssistant(useQuickFixStore.getState().pendingAutoKind ?? 'manual');
}

export function HelpCard({ children }: { children: ReactNode }) {
  const { needsReview } = useSyncQueueIndicator().summary;
  return (
    <SectionCard title="If something is wrong">
      <View>
        {needsReview > 0 ? (
          <LinkRow
            icon="git-compare-outline"
            label="Needs review"
            hint="See what differs, and choose"
            figure={String(needsReview)}
            onPress={() => router.push('/settings/sync-review')}
          />
        ) : null}
        <LinkRow
          icon="flash-outline"
          label="Quick Fix"
          hint="Finds out what this device needs, and does it"
          onPress={openQuickFix}
        />
        <LinkRow
          icon="construct-outline"
          label="Repair this device"
          hint="A fresh copy of the outlet; pending uploads are kept"
          onPress={() => openQuickFixAssistant('repair_device')}
        />
        {children}
      </View>
    </SectionCard>
  );
}
