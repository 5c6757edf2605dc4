import { ActivityIndicator, View } from 'react-native';
import { Button } from '@/components/kit';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout } from '../parts';

/** In place of an overview that isn't there: the wait, or why not. */
export function OverviewWait({ loading, error, reload }: { loading: boolean; error: string | null; reload(): void }) {
  const colors = useThemeColor();
  if (loading) return <ActivityIndicator accessibilityLabel="Loading prices" color={colors.primary} />;
  return (
    <View style={layout.wrap}>
      <Hint>{error ?? 'Prices are not available right now.'}</Hint>
      <Button title="Try again" variant="outline" size="sm" onPress={reload} />
    </View>
  );
}
