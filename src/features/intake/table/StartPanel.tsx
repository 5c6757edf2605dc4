/*
 * Lays out one pressable card for each source it is given, with a template download below for
 * whoever has no list. It decides nothing about which sources exist or what they do: a press calls
 * the source's own start.
 */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Card } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { useThemeColor } from '@/theme/theme-store';
import { WorkbenchButton } from '../kit';
import { useWorkbench } from '../workbench';
import type { Source } from './sources';

/** An empty draft: the ways to fill it. */
export function StartPanel({ sources }: { sources: readonly Source[] }) {
  const colors = useThemeColor();
  const { downloadTemplate } = useWorkbench();
  return (
    <View style={styles.stack}>
      <View style={styles.cards}>
        {sources.map(({ key, title, hint, icon, start }) => (
          <Card key={key} accessibilityLabel={title} onPress={start} style={styles.card}>
            <Icon name={icon as IconName} size={24} color={colors.primary} />
            <Label>{title}</Label>
            <Hint>{hint}</Hint>
          </Card>
        ))}
      </View>
      <View style={styles.template}>
        <Hint>No list yet? Start from ours: fill it in with any spreadsheet program.</Hint>
        <WorkbenchButton variant="ghost" title="Download template" onPress={() => void downloadTemplate()} />
      </View>
    </View>
  );
}

/**
 * Cards start at 220 wide and grow to fill their line. In a width of 600, two need 220 + 12 + 220
 * = 452 and a third would need 684, so two share each full line.
 */
const styles = StyleSheet.create({
  stack: { gap: 16, paddingVertical: 8 },
  cards: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  card: { flexGrow: 1, flexBasis: 220, gap: 6 },
  template: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
});
