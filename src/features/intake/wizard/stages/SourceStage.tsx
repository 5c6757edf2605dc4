/*
 * Lays out the step in which somebody picks a catalog and a way to add products. The parent hands
 * in the picker as a finished element and the sources as data, so nothing about the choice is kept
 * here. Pressing a card runs the start function of its source, while the template download comes
 * from the workbench.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Card } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint, Label } from '@/components/kit/Words';
import { useThemeColor } from '@/theme/theme-store';
import { WorkbenchButton } from '../../kit';
import type { Source } from '../../table/sources';
import { useWorkbench } from '../../workbench';
import { StagePage } from '../StagePage';

interface WizardSourceStageProps {
  /** Where the catalog is chosen. */
  picker: ReactNode;
  /**
   * Drawn in the order given. Each key has to be unique, as it is the React key of its card.
   */
  sources: readonly Source[];
  /** There are products in the draft already. */
  resumeNote?: string;
}

export function WizardSourceStage({ picker, sources, resumeNote }: WizardSourceStageProps) {
  const { downloadTemplate } = useWorkbench();
  return (
    <StagePage
      title="Which catalog, and how will you add products?"
      hint="Products and prices are saved to the catalog you pick."
    >
      {resumeNote ? <Hint aria-live="polite">{resumeNote}</Hint> : null}
      {picker}
      <SectionHeading>Add products using</SectionHeading>
      <SourceCards sources={sources} />
      <View style={styles.template}>
        <Hint>No list yet? Fill in ours with any spreadsheet program.</Hint>
        <WorkbenchButton variant="ghost" title="Download template" onPress={() => void downloadTemplate()} />
      </View>
    </StagePage>
  );
}

/**
 * The whole card is the button, and it carries the title as its accessibility label.
 */
function SourceCards({ sources }: { sources: readonly Source[] }) {
  const colors = useThemeColor();
  return (
    <View style={styles.cards}>
      {sources.map(({ key, title, hint, icon, start }) => (
        <Card key={key} accessibilityLabel={title} onPress={start} style={styles.card}>
          <Icon name={icon} size={24} color={colors.primary} />
          <View style={styles.words}>
            <Label>{title}</Label>
            <Hint>{hint}</Hint>
          </View>
        </Card>
      ))}
    </View>
  );
}

/**
 * A card starts from a width of 260 and grows to fill its line. Two with the gap of 12 need 532,
 * so in a narrower space they stand one below the other. The minWidth of 0 lets long words shrink
 * beside the icon instead of pushing the card wider.
 */
const styles = StyleSheet.create({
  cards: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  card: { flexDirection: 'row', alignItems: 'center', gap: 12, flexGrow: 1, flexBasis: 260 },
  words: { flex: 1, minWidth: 0 },
  template: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
});
