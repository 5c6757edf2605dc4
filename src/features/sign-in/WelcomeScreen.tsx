import { useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { resolveWelcomeCtaHierarchy } from '@/services/session/unauthenticated-landing';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { EntryFrame } from './EntryFrame';
import { StepHeading } from './StepHeading';

const PROMISES: readonly (readonly [icon: IconName, text: string])[] = [
  ['flash-outline', 'Sell in seconds, with or without a network'],
  ['cube-outline', 'Know what is on the shelf, in the store and in the van'],
  ['people-outline', 'One till for the whole team, each with their own passcode'],
];

/** The first thing that a new device shows. */
export function WelcomeScreen() {
  const colors = useThemeColor();
  const router = useRouter();
  const [leads, setLeads] = useState<'login-primary' | 'signup-primary' | null>(null);
  useEffect(() => {
    void resolveWelcomeCtaHierarchy().then(setLeads);
  }, []);
  const signIn = { title: 'Sign in', onPress: () => router.push('/auth/login') };
  const signUp = { title: 'Create an account', onPress: () => router.push('/auth/signup') };
  const [first, second] = leads === 'login-primary' ? [signIn, signUp] : [signUp, signIn];
  return (
    <EntryFrame withBanner>
      <View style={styles.column}>
        <StepHeading title="Welcome to Vesk" subtitle="The till that keeps your shop running." />
        {/* Which way leads is known in a moment; until then the buttons only keep their place. */}
        <View style={[styles.ways, leads === null && styles.unsettled]}>
          <Button key={first.title} fullWidth size="lg" {...first} />
          <Button key={second.title} fullWidth size="lg" variant="outline" {...second} />
        </View>
        <View style={styles.promises}>
          {PROMISES.map(([icon, text]) => (
            <View key={icon} style={styles.promise}>
              <View style={[styles.tile, { backgroundColor: colors.primarySoft }]}>
                <Icon name={icon} size={20} color={colors.primary} />
              </View>
              <Text style={[styles.text, { color: colors.neutralStrong }]}>{text}</Text>
            </View>
          ))}
        </View>
      </View>
    </EntryFrame>
  );
}

const styles = StyleSheet.create({
  column: { gap: 28 },
  promises: { gap: 14 },
  promise: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  tile: { width: 40, height: 40, borderRadius: 12, alignItems: 'center', justifyContent: 'center' },
  text: { flex: 1, fontSize: FONT_SIZE.md, fontWeight: '500', lineHeight: 22 },
  ways: { gap: 12 },
  unsettled: { opacity: 0, pointerEvents: 'none' },
});
