/*
 * Shows the members that came with the route and sends the chosen one on to the passcode screen.
 * Nothing is fetched here: the list is parsed from its text parameter at each render, and text
 * that can't be read leads to the same empty state as a store without members. The choice travels
 * on as the member's id and name, next to the name of the store.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Card, EmptyState, KIT_RADIUS } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { jobLabel } from '@/lib/access/job-roles';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { useThemeColor } from '@/theme/theme-store';
import { EntryFrame } from '../EntryFrame';
import { StepHeading } from '../StepHeading';

/**
 * A route parameter can be missing or hold anything, so its shape is checked step by step. Text
 * that doesn't parse ends in the catch, and JSON that isn't an array counts as an empty list.
 * Entries that aren't records are dropped, ids become strings to serve as keys and parameters, and
 * a name or role without usable text becomes an empty string, which keeps the rendering below free
 * of null checks.
 */
function readMembers(text = '') {
  try {
    const list: unknown = JSON.parse(text);
    return (Array.isArray(list) ? list : []).filter(isRecord).map((member) => ({
      id: String(member.id),
      name: filledText(member.displayName) ?? '',
      role: filledText(member.role) ?? '',
    }));
  } catch {
    return [];
  }
}

export function StoreMembersScreen() {
  const colors = useThemeColor();
  const { storeName, members: given } = useLocalSearchParams<{ storeName?: string; members?: string }>();
  const goBack = useSafeBackHandler('/(auth)/store-login');
  const members = readMembers(given);
  const choose = (memberId: string, memberName: string) =>
    router.push({ pathname: '/(auth)/store-passcode', params: { memberId, memberName, storeName } });
  return (
    <EntryFrame>
      <StepHeading title="Who are you?" subtitle={storeName} onBack={goBack} />
      <View style={styles.list}>
        {members.length === 0 ? <EmptyState icon="people-outline" title="No members found." /> : null}
        {members.map(({ id, name, role }) => (
          <Card key={id} padded={false} onPress={() => choose(id, name)} style={styles.member}>
            <View aria-hidden style={[styles.avatar, { backgroundColor: colors.primarySoft }]}>
              <Label style={{ color: colors.primary }}>{name.charAt(0).toUpperCase()}</Label>
            </View>
            <View style={styles.names}>
              <Label>{name}</Label>
              <Hint>{jobLabel(role)}</Hint>
            </View>
            <Icon name="chevron-forward" size={18} color={colors.neutral} />
          </Card>
        ))}
      </View>
    </EntryFrame>
  );
}

const styles = StyleSheet.create({
  list: { gap: 8, marginTop: 20 },
  member: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 12 },
  avatar: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: KIT_RADIUS.pill },
  names: { flex: 1 },
});
