/*
 * Puts the groups of samples on one scrolling form page, with a text size picker on top. The
 * picker writes to the shared settings store instead of local state, so the choice reaches beyond
 * this page. The sections take no props and know nothing of each other, so their order here is
 * only the order on the page.
 */
import { FilterChip, FormScreenLayout } from '@/components/kit';
import { useAppSettingsStore } from '@/theme/app-settings-store';
import { FORM_SCREEN_WIDE_MAX_WIDTH } from '@/theme/kit-tokens';
import { TEXT_SIZE_PRESETS } from '@/theme/type-scale';
import { ControlSections } from './ControlSections';
import { FoundationSections } from './FoundationSections';
import { InputSections } from './InputSections';
import { ListSections } from './ListSections';
import { OverlaySections } from './OverlaySections';
import { PageSections } from './PageSections';
import { Row, Section } from './Section';

/** Every part of the kit in every state, to look at while working on it. */
export default function GalleryScreen() {
  // The chip whose id equals this value is drawn as selected, so exactly that preset is marked.
  const preset = useAppSettingsStore((state) => state.textSizePreset);
  const setPreset = useAppSettingsStore((state) => state.setTextSizePreset);
  return (
    <FormScreenLayout
      title="Kit"
      subtitle="Every part in every state"
      maxWidth={FORM_SCREEN_WIDE_MAX_WIDTH}
      contentStyle={{ gap: 24 }}
    >
      <Section title="Text size">
        <Row>
          {TEXT_SIZE_PRESETS.map(({ id, label }) => (
            <FilterChip key={id} label={label} selected={id === preset} onPress={() => setPreset(id)} />
          ))}
        </Row>
      </Section>
      <ControlSections />
      <InputSections />
      <OverlaySections />
      <ListSections />
      <PageSections />
      <FoundationSections />
    </FormScreenLayout>
  );
}
