/*
 * Shows the theme itself: a specimen line for each text and number style, one line of accented
 * letters and currency signs, and a labelled swatch for each colour. The samples come from the
 * entries of the imported style and colour objects, so a style or colour added to the theme turns
 * up here without an edit. It keeps no state and draws from what the theme hook returns.
 */
import { StyleSheet, View } from 'react-native';
import { AppText, Text } from '@/components/base/Text';
import { Hint } from '@/components/kit/Words';
import { numberStyles, textStyles } from '@/theme/text-styles';
import { useThemeColor } from '@/theme/theme-store';
import { Row, Section } from './Section';

export function FoundationSections() {
  // The mode is taken out because what remains is listed as swatches, and it would otherwise get
  // one of its own.
  const { mode: _mode, ...colors } = useThemeColor();
  const ink = { color: colors.neutralStrong };
  return (
    <>
      <Section title="Text">
        <Row>
          {Object.entries(textStyles).map(([name, style]) => (
            <Text key={name} style={[style, ink]}>
              {name}
            </Text>
          ))}
        </Row>
        <Row>
          {Object.entries(numberStyles).map(([name, style]) => (
            <Text key={name} style={[style, ink]}>{`${name} ₵84.50`}</Text>
          ))}
        </Row>
        <AppText style={ink}>Ɛfua Ɔsɛe paid ₵120.00 and ₦4,500.00</AppText>
      </Section>

      <Section title="Colours">
        <Row>
          {Object.entries(colors).map(([key, color]) => (
            <View key={key} style={styles.colour}>
              <View style={[styles.swatch, { backgroundColor: color, borderColor: colors.surfaceBorderStrong }]} />
              <Hint>{key}</Hint>
            </View>
          ))}
        </Row>
      </Section>
    </>
  );
}

/**
 * Read only while rendering, so it can stand below the component that uses it.
 */
const styles = StyleSheet.create({
  colour: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  swatch: { width: 24, height: 24, borderRadius: 6, borderWidth: 1 },
});
