/*
 * Lays out the kit's controls in their variants and states, section by section, so that they can
 * be looked at side by side and tried. The samples are fixed words and numbers. A few pieces of
 * local state make the chips, radio rows, tick, switch and PIN pad respond; other handlers given
 * here do nothing. The sections share one component, so their state lasts as long as it stays
 * mounted.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { UserMark } from '@/components/account/UserMark';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Banner, Button, Card, EmptyState, FilterChip, StatusBadge } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { IconButton } from '@/components/kit/IconButton';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { SwitchRow } from '@/components/kit/SwitchRow';
import { ThemeToggle } from '@/components/kit/ThemeToggle';
import { Hint, Label } from '@/components/kit/Words';
import { StoreTileAvatar } from '@/components/outlets/StoreTileAvatar';
import { PasscodeDots } from '@/components/passcode/PasscodeDots';
import { PasscodeKeypad } from '@/components/passcode/PasscodeKeypad';
import type { BadgeTone, BannerTone, ButtonVariant } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { Row, Section } from './Section';

/**
 * One row of buttons is drawn for each entry, in this order, showing the variant at rest, loading
 * and disabled. A variant missing from this array is not shown, and the type does not warn of it.
 */
const VARIANTS: ButtonVariant[] = ['primary', 'secondary', 'outline', 'ghost', 'accent', 'caution', 'danger'];
/**
 * The name of the tone is also the badge's label. The dot is left off for neutral alone, which
 * shows the badge in both forms.
 */
const BADGE_TONES: BadgeTone[] = ['neutral', 'primary', 'success', 'warning', 'danger'];
/**
 * Tone, title and body, in that order. The tone is the React key, so a second banner of the same
 * tone would need another key. Only the warning gets a dismiss handler, to show that button;
 * pressing it removes nothing.
 */
const BANNERS: [BannerTone, string, string][] = [
  ['info', 'Prices are read-only here', 'They come from the merchant catalogue.'],
  ['success', 'Stock is up to date', 'All 1,204 products were counted this week.'],
  ['warning', '3 sales wait for the network', 'They are safe on this device and go out by themselves.'],
  ['danger', 'This device was blocked', 'Ask the owner of the outlet to allow it again.'],
];

export function ControlSections() {
  const colors = useThemeColor();
  // Holds the label of the chosen chip, so exactly one of the three live chips is selected at a
  // time. The chips with an icon or switched off stand outside this choice.
  const [chip, setChip] = useState('All');
  // Starts with three digits so that the dots are partly filled at first sight. Typing 4 makes it
  // 1284; a seventh digit is cut off by the slice to 6, and deleting from an empty string leaves
  // it empty. Both handlers update from the previous value, so quick presses do not overwrite each
  // other.
  const [digits, setDigits] = useState('128');
  // Must equal one of the widths listed in the radio rows, or none of them starts out checked.
  const [paper, setPaper] = useState('58 mm');
  // Shared by the tick row and the switch, so changing one moves the other as well.
  const [isTicked, setIsTicked] = useState(true);
  // The dark samples sit on a fixed dark colour instead of a theme colour, so the onDark forms are
  // seen on the ground they are drawn for in either theme. The second set of dots has a fixed
  // length to show the error state, and the dark keypad has empty handlers, so only the first pad
  // changes the digits. The activeKey values are fixed too: they show how a highlighted key looks
  // and do not follow what is pressed.
  return (
    <>
      <Section title="Buttons">
        {VARIANTS.map((variant) => (
          <Row key={variant}>
            <Button title={variant} variant={variant} />
            <Button title="Busy" variant={variant} loading />
            <Button title="Off" variant={variant} disabled />
          </Row>
        ))}
        <Row>
          <Button title="Small" size="sm" />
          <Button title="Medium" />
          <Button title="Large" size="lg" />
          <Button
            title="With an icon"
            variant="outline"
            icon={<Icon name="print-outline" size={18} color={colors.primary} />}
          />
        </Row>
        <Button title="Charge ₵1,284.50" size="lg" fullWidth />
      </Section>

      <Section title="Chips and badges">
        <Row>
          {['All', 'Low stock', 'Out of stock'].map((label) => (
            <FilterChip key={label} label={label} selected={chip === label} onPress={() => setChip(label)} />
          ))}
          <FilterChip label="With icon" iconName="pricetag-outline" />
          <FilterChip label="Off" disabled />
          <FilterChip label="Chosen, off" selected disabled />
        </Row>
        <Row>
          {BADGE_TONES.map((tone) => (
            <StatusBadge key={tone} label={tone} tone={tone} showDot={tone !== 'neutral'} />
          ))}
        </Row>
        <Row>
          <UserMark username="ama" size={40} />
          <StoreTileAvatar name="Osu Main Store" logoUrl={null} size={40} />
          <ThemeToggle />
          <View style={{ padding: 8, borderRadius: 12, backgroundColor: '#0F172A' }}>
            <ThemeToggle onDark />
          </View>
        </Row>
      </Section>

      <Section title="Small words and choices">
        <Row>
          <View>
            <Label>What names a row</Label>
            <Hint>What explains it</Hint>
          </View>
          <IconButton icon="print-outline" label="Print" onPress={() => {}} />
          <IconButton icon="star" label="Favourite" tone="success" selected onPress={() => {}} />
          <IconButton icon="trash-outline" label="Delete" tone="danger" onPress={() => {}} />
          <IconButton icon="add" label="Off" disabled onPress={() => {}} />
        </Row>
        <RadioRows label="Paper">
          {['58 mm', '80 mm'].map((width) => (
            <RadioRow
              key={width}
              label={width}
              hint="One of several to choose from"
              checked={paper === width}
              onPress={() => setPaper(width)}
            />
          ))}
        </RadioRows>
        <CheckRow label="Any of several" hint="To tick" checked={isTicked} onChange={setIsTicked} />
        <SwitchRow label="On or off" value={isTicked} onChange={setIsTicked} />
      </Section>

      <Section title="Banners">
        {BANNERS.map(([tone, title, body]) => (
          <Banner key={tone} tone={tone} title={title} onDismiss={tone === 'warning' ? () => {} : undefined}>
            {body}
          </Banner>
        ))}
        <Banner>A banner without a title.</Banner>
      </Section>

      <Section title="Cards">
        <Card>
          <Text style={{ color: colors.neutral, fontSize: FONT_SIZE.md, fontWeight: '400' }}>A plain card</Text>
        </Card>
        <Card selected onPress={() => {}} accessibilityLabel="Osu Main Store">
          <Text style={{ color: colors.neutralStrong, fontSize: FONT_SIZE.md, fontWeight: '600' }}>
            A chosen card that can be pressed
          </Text>
        </Card>
        <EmptyState
          title="No parked sales"
          description="Park a sale to serve the next customer and come back to it."
          actionLabel="Start a sale"
          onAction={() => {}}
        />
      </Section>

      <Section title="PIN pad">
        <PasscodeDots length={digits.length} />
        <PasscodeDots length={6} error />
        <PasscodeKeypad
          activeKey="5"
          onKeyPress={(digit) => setDigits((before) => (before + digit).slice(0, 6))}
          onDelete={() => setDigits((before) => before.slice(0, -1))}
        />
        <View style={{ gap: 8, padding: 16, borderRadius: 16, backgroundColor: '#0F172A' }}>
          <PasscodeDots length={2} onDark />
          <PasscodeKeypad onDark activeKey="2" onKeyPress={() => {}} onDelete={() => {}} />
        </View>
      </Section>
    </>
  );
}
