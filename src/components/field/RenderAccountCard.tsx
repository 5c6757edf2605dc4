/*
 * Shows a sales rep their own count of van and cash, and opens the sheet in which it is made. The
 * outer component decides whether there is a card at all; the inner one reads the account from
 * local data and asks for a refresh when the screen comes to the front. The phase of the count
 * then steers the rest: the line of news, whether there is a button, and whether it starts a new
 * count or takes up the last one.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { AppText } from '@/components/base/Text';
import { useIsInFront, useLocalData } from '@/components/data';
import { Button, Card } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Note } from '@/components/payments/Note';
import type { FieldHomeVanCount } from '@/lib/field/van-counts';
import { readRenderAccount, refreshOwnVanCount } from '@/services/stock/vans';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { type VanHolder, VanSettleSheet } from './VanSettleSheet';

const TABLES = ['van_settlements', 'store_settings', 'inventory_locations'];

/** A sales rep's weekly count of van and cash: when it is due, and what became of the last one. */
export function RenderAccountCard() {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? null);
  const user = useAuthStore((auth) => auth.user);
  const { role, can, loading } = usePermission(storeId);
  // Waits for the permissions, so that the card doesn't flash up for somebody who may not see it.
  // Both the agent role and the right to read agents are needed.
  if (loading || !storeId || !user || role !== 'agent' || !can('agents', 'read')) return null;
  // Either name alone will do; the username steps in when both are empty.
  const displayName = [user.first_name, user.last_name].filter(Boolean).join(' ') || user.username || '';
  // Another outlet or another user mounts the card afresh, so an open sheet is not carried over to
  // them.
  return <OwnCount key={`${storeId}:${user.id}`} storeId={storeId} holder={{ userId: user.id, displayName }} />;
}

function OwnCount({ storeId, holder }: { storeId: string; holder: VanHolder }) {
  const colors = useThemeColor();
  const { userId } = holder;
  const account = useLocalData(`render-account:${storeId}:${userId}`, TABLES, () => readRenderAccount(storeId, userId));
  const [isOpen, setIsOpen] = useState(false);
  const isInFront = useIsInFront();
  // Runs again at each return to the front. A failed refresh is only logged: the card goes on
  // showing what the device has.
  useEffect(() => {
    if (!isInFront) return;
    refreshOwnVanCount(storeId, userId).catch((error) => console.warn('[RenderAccount] Could not refresh', error));
  }, [storeId, userId, isInFront]);

  // Stands in until the account has been read. hasVan is true here so that the card doesn't claim
  // there is no van while it doesn't know yet.
  const { phase, row, hasVan, isDue } = account.data ?? { phase: 'none', row: null, hasVan: true, isDue: false };
  // Nothing is left for the rep to do in these phases, so the button and the reminder of render
  // day are both hidden.
  const isWithManager = phase === 'uploading' || phase === 'pending_review';
  // In these phases the id of the row goes to the sheet as countId, so the same count is taken up
  // again. In the others countId stays undefined.
  const isAgain = phase === 'returned' || phase === 'draft';
  // That approval was last week's.
  const news = isDue && phase === 'confirmed' ? null : newsOf(phase, row);
  return (
    <Card style={styles.card}>
      <SectionHeading inCard>Render account</SectionHeading>
      <Note>
        {hasVan
          ? 'Count the van and the cash. Your manager reviews it. The goods stay on the van.'
          : 'You have no van to count.'}
      </Note>
      {isDue && !isWithManager ? (
        <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
          Render day is here. Count the van and the cash.
        </AppText>
      ) : null}
      {news ? <AppText style={{ color: isAgain ? colors.warningStrong : colors.neutralStrong }}>{news}</AppText> : null}
      {account.status === 'failed' ? (
        <AppText variant="sm" style={{ color: colors.warningStrong }}>
          {account.error.message || 'Could not load your count.'}
        </AppText>
      ) : null}
      {isWithManager || !hasVan ? null : (
        <View style={styles.action}>
          <Button
            title={isAgain ? 'Count again' : 'Render account'}
            variant="outline"
            onPress={() => setIsOpen(true)}
          />
        </View>
      )}
      {isOpen ? (
        <VanSettleSheet
          storeId={storeId}
          holder={holder}
          mode="weekly"
          countId={isAgain ? row?.id : undefined}
          onClose={() => setIsOpen(false)}
          onDone={() => setIsOpen(false)}
        />
      ) : null}
    </Card>
  );
}

/**
 * The row matters only for 'returned', where it may hold the manager's reason.
 */
function newsOf(phase: FieldHomeVanCount['phase'], row: FieldHomeVanCount['row']): string | null {
  switch (phase) {
    case 'uploading':
      return 'Saved on this phone. It will send when you are online.';
    case 'draft':
      return 'This count is still on this phone and has not been sent.';
    case 'pending_review':
      return 'Waiting for your manager to review this count.';
    case 'returned':
      // With the reason 'Cash is short' this reads 'Sent back: Cash is short. Count it again.'
      // Without one, the colon goes too: 'Sent back. Count it again.'
      return `Sent back${row?.return_reason ? `: ${row.return_reason}` : ''}. Count it again.`;
    case 'confirmed':
      return 'Your manager approved this count.';
    case 'superseded':
      return 'This count was closed when the van was settled.';
    // Covers 'none', which is also the phase before the account is read: no line is drawn.
    default:
      return null;
  }
}

const styles = StyleSheet.create({ card: { gap: 8 }, action: { alignItems: 'flex-start', marginTop: 4 } });
