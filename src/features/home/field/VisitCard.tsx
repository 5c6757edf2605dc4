/*
 * Shows the running visit with the customer's name and the time since it started, plus buttons to
 * end it or to open the stop. Opening is plain navigation, while ending is handed to EndVisit,
 * which this card opens and closes through a single flag. The card does not change the visit
 * itself, so it stays on screen for as long as its parent renders it with one.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { useNow } from '@/components/dates/use-now';
import { EndVisit } from '@/components/field';
import { Button, Card } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { FIELD_SELL_HUB_HREF } from '@/lib/field/field-selling';
import { formatDutyElapsed } from '@/lib/field/home/words';
import type { AgentVisit } from '@/lib/field/visit';
import { useThemeColor } from '@/theme/theme-store';

/** Where the rep is just now, with the way back to the stop. */
export function VisitCard({ visit }: { visit: AgentVisit }) {
  const colors = useThemeColor();
  // The elapsed time is worked out from started_at at render, so it moves on when this hook
  // supplies a new time; nothing is counted up here.
  const now = useNow(20_000);
  // EndVisit receives the visit while this is true and null otherwise. Closing and finishing both
  // reset it, so the next press on 'End visit' starts afresh.
  const [isEnding, setIsEnding] = useState(false);
  return (
    <Card style={[styles.card, { borderColor: colors.primaryBorder }]}>
      <View style={styles.words}>
        <AppText variant="sm" weight="semiBold" uppercase style={{ color: colors.primary }}>
          You are at
        </AppText>
        <AppText variant="lg" weight="bold" numberOfLines={2} style={{ color: colors.neutralStrong }}>
          {visit.customer_name || 'Customer'}
        </AppText>
        <Hint>{formatDutyElapsed(visit.started_at, now)}</Hint>
      </View>
      <View style={styles.actions}>
        <Button title="End visit" variant="secondary" onPress={() => setIsEnding(true)} style={styles.grows} />
        <Button title="Open stop" onPress={() => router.push(FIELD_SELL_HUB_HREF)} style={styles.grows} />
      </View>
      <EndVisit visit={isEnding ? visit : null} onClose={() => setIsEnding(false)} onEnded={() => setIsEnding(false)} />
    </Card>
  );
}

const styles = StyleSheet.create({
  card: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 200, gap: 2 },
  actions: { flexDirection: 'row', flexGrow: 1, gap: 8 },
  grows: { flexGrow: 1 },
});
