/*
 * Gathers the ways out when syncing goes wrong: reviewing differences, the quick fix and a repair,
 * followed by whatever rows the parent adds as children. The review row appears only while
 * something waits for review.
 */
import { router } from 'expo-router';
import type { ReactNode } from 'react';
import { LinkItem, LinkSection } from '@/components/kit/Links';
import { useReviewCount } from '@/components/status/use-sync-queue-indicator';
import { openQuickFixAssistant, useQuickFixStore } from '@/stores/quick-fix-store';
import { openDeviceSyncRecoveryWizard } from '@/stores/sync-attention-store';

/**
 * Tries the recovery wizard first and opens the assistant only if that call returns something
 * falsy. The store is read at the moment of the press, so a kind that became pending after the
 * last render still counts; without one it is "manual".
 */
function openQuickFix(): void {
  if (!openDeviceSyncRecoveryWizard()) openQuickFixAssistant(useQuickFixStore.getState().pendingAutoKind ?? 'manual');
}

export function HelpCard({ children }: { children: ReactNode }) {
  const needsReview = useReviewCount();
  return (
    <LinkSection title="If something is wrong">
      {needsReview > 0 ? (
        <LinkItem
          icon="git-compare-outline"
          title="Needs review"
          subtitle="See what differs, and choose"
          value={String(needsReview)}
          onPress={() => router.push('/settings/sync-review')}
        />
      ) : null}
      <LinkItem
        icon="flash-outline"
        title="Quick Fix"
        subtitle="Finds out what this device needs, and does it"
        onPress={openQuickFix}
      />
      <LinkItem
        icon="construct-outline"
        title="Repair this device"
        subtitle="A fresh copy of the outlet; pending uploads are kept"
        onPress={() => openQuickFixAssistant('repair_device')}
      />
      {children}
    </LinkSection>
  );
}
