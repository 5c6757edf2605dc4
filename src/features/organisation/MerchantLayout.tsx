import { Stack } from 'expo-router';
import { useState, useSyncExternalStore } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { withInFront } from '@/components/navigation/InFront';
import { titleForMerchantPath } from '@/components/organisation/navigation/places';
import { getQvStaffToken, isQvStaffEmbedRequest, subscribeQvStaffSession } from '@/lib/session/staff-embed';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { MerchantShell } from './shell/MerchantShell';

const hasConsoleToken = () => getQvStaffToken() !== null;

/** Titles come from a table: naming the screens here would warn of each whose file is still to come. */
function OrganisationStack({ folder }: { folder: string }) {
  const { backgroundSoft } = useThemeColor();
  return (
    <Stack
      screenLayout={withInFront}
      screenOptions={({ route }) => ({
        title: titleForMerchantPath(`${folder}/${route.name.replace(/(^|\/)index$/, '')}`),
        headerShown: false,
        animation: 'fade',
        // Clear, it would show the navigator's own ground, which is light in the dark too.
        contentStyle: { backgroundColor: backgroundSoft },
      })}
    />
  );
}

export const MerchantHubLayout = () => <OrganisationStack folder="/merchant/merchant-hub" />;
export const MerchantReportsLayout = () => <OrganisationStack folder="/merchant/reports" />;
export const PriceBooksLayout = () => <OrganisationStack folder="/merchant/price-books" />;
export const DemoHubLayout = () => <OrganisationStack folder="/merchant/demo-hub" />;

/** Every screen of the organisation. Inside the staff console they wait for the session that it hands over. */
export function MerchantLayout() {
  const [isInConsole] = useState(isQvStaffEmbedRequest);
  const hasToken = useSyncExternalStore(subscribeQvStaffSession, hasConsoleToken, hasConsoleToken);
  if (isInConsole && !hasToken) return <WaitingForConsole />;
  return (
    <MerchantShell>
      <OrganisationStack folder="/merchant" />
    </MerchantShell>
  );
}

function WaitingForConsole() {
  const colors = useThemeColor();
  return (
    <View style={[styles.waiting, { backgroundColor: colors.backgroundSoft }]}>
      <ActivityIndicator size="large" color={colors.primary} aria-hidden />
      <Text style={[styles.text, { color: colors.neutral }]}>Waiting for Quarvel…</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  waiting: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12 },
  text: { fontSize: FONT_SIZE.md, fontWeight: '400' },
});
