/*
 * Draws a placeholder for an HTML mock: a bar with two ways out, the mock's id as heading, and the
 * path where the page can be opened on the web. The id is both the text shown and the stem of that
 * path. Outside native the page can be opened from here, while native shows just the written hint.
 */
import { Stack, useRouter } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { isNative } from '@/platform/app/runtime';
import { links } from '@/platform/links';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/** Names a drawing of the product page, which the web application serves as a page of its own. */
export function ProductHtmlMockScreen({ id }: { id: string }) {
  const colors = useThemeColor();
  const router = useRouter();
  // The id goes into the path as it stands, so "basket" gives "/basket.html"; it must match the
  // page's file name without the extension.
  const page = `/${id}.html`;
  // Both buttons of the bar lead here. Replacing, rather than pushing, takes this screen out of
  // the history, so going back from the archive doesn't return to it.
  const leave = () => router.replace('/merchant/archive');
  return (
    <AppSafeAreaView style={[styles.screen, { backgroundColor: colors.backgroundSoft }]}>
      <Stack.Screen options={{ headerShown: false, title: id }} />
      <View style={styles.bar}>
        <Button
          size="sm"
          variant="secondary"
          title="Exit"
          accessibilityLabel="Exit demo"
          onPress={leave}
          style={styles.exit}
        />
        <Text numberOfLines={1} style={[styles.name, { color: colors.neutralStrong }]}>
          {id}
        </Text>
        <Button size="sm" variant="ghost" title="Legacy screens" onPress={leave} />
      </View>
      <View style={styles.middle}>
        <Text role="heading" aria-level={1} style={[styles.title, { color: colors.neutralStrong }]}>
          {id}
        </Text>
        <Text style={[styles.hint, { color: colors.neutral }]}>{`Open this HTML mock on POS web at ${page}`}</Text>
        {isNative() ? null : <Button title="Open the page" onPress={() => void links.open(page)} />}
      </View>
    </AppSafeAreaView>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  bar: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 12 },
  exit: { borderRadius: 999 },
  name: { flex: 1, fontSize: FONT_SIZE.sm, fontWeight: '600', textAlign: 'center' },
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12, padding: 24 },
  title: { fontSize: FONT_SIZE.xl, fontWeight: '700', textAlign: 'center' },
  hint: { fontSize: FONT_SIZE.md, fontWeight: '400', textAlign: 'center' },
});
