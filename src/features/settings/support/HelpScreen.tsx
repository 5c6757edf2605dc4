/*
 * Lays out the help page: the header stands outside the scrolling wrapper and so stays in place,
 * while the rows under it come from SyncAndHelpSection, in a column at most 720 wide.
 */
import { StyleSheet, View } from 'react-native';
import { ScreenWrapper } from '@/components/base/ScreenWrapper';
import { ScreenHeader } from '@/components/workspace/ScreenHeader';
import { SyncAndHelpSection } from './SyncAndHelpSection';

/** The ways to get help that this device really has. */
export function HelpScreen() {
  return (
    <View style={styles.screen}>
      <ScreenHeader title="Help & Support" />
      <ScreenWrapper scrollable includeTopSafeArea={false} contentContainerStyle={styles.page}>
        <SyncAndHelpSection />
      </ScreenWrapper>
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1 }, page: { maxWidth: 720, paddingHorizontal: 16 } });
