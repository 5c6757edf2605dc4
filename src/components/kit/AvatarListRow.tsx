import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Facts } from '@/components/base/Facts';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { ProductImage } from '@/components/catalog/ProductImage';
import { useFittingMoney } from '@/components/money/use-fitting-money';
import { getThemeAvatarPalette } from '@/theme/avatar-palettes';
import { OPACITY, rowHighlight } from '@/theme/interaction';
import { type BadgeTone, KIT_RADIUS, resolveBadgeColors } from '@/theme/kit-tokens';
import type { Palette } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useUiDensity } from '@/theme/use-type-scale';
import { Initials } from './Initials';

export type RowTone = 'neutral' | 'warning' | 'danger';

export interface AvatarListRowProps {
  title: string;
  subtitle?: string;
  /** A short tag beside the title. */
  titleBadge?: string;
  /** Chooses the avatar's colour; the title when it is left out. */
  avatarSeed?: string;
  avatarImageUrl?: string | null;
  /** In place of initials, for a row that is no person, shop or product. */
  avatarIcon?: IconName;
  /** Stands in the avatar's place. */
  leading?: ReactNode;
  /** The amount as it may be shown shortened, and in full. */
  trailingValue?: string;
  trailingFull?: string;
  trailingValueBadge?: string;
  trailingValueBadgeTone?: BadgeTone;
  trailingLabel?: string;
  trailingTone?: RowTone;
  /** Units or counts, under the amount. */
  trailingMeta?: string;
  /** Stands in the place of an amount. */
  trailingBadge?: string;
  badgeTone?: BadgeTone;
  selected?: boolean;
  onPress?: () => void;
  showChevron?: boolean;
  /** For rows inside an inset card. */
  variant?: 'inset' | 'default';
  compactHorizontal?: boolean;
  /** What is owed is what the list is about: the amount stands out. */
  outstandingRow?: boolean;
  subtitleAdjustsFontSize?: boolean;
  /** Its end says something that must not be cut. */
  subtitleWraps?: boolean;
  fieldAccountCompact?: boolean;
  /** Puts the trailing column under the texts, where something else stands beside the row. */
  stacked?: boolean;
  accessibilityLabel?: string;
  style?: StyleProp<ViewStyle>;
}

const AVATAR = 40;
const SMALL_AVATAR = 32;

/** The most of a row that its trailing column takes from the title. */
const TRAILING_SHARE = '42%';

function toneColor(tone: RowTone, colors: Palette): string {
  if (tone === 'danger') return colors.danger;
  return tone === 'warning' ? colors.warningStrong : colors.neutralStrong;
}

/** A person, outlet, product or document in a list, with what matters of it at the end of the line. */
export function AvatarListRow(props: AvatarListRowProps) {
  const { title, subtitle, titleBadge, selected = false, onPress, showChevron = false, variant, style } = props;
  const { compactHorizontal = false, fieldAccountCompact = false, subtitleAdjustsFontSize = false } = props;
  const colors = useThemeColor();
  const density = useUiDensity();
  const { trailingValue, trailingValueBadge, trailingLabel, trailingMeta, trailingBadge } = props;
  const trailingLines = [trailingValue, trailingValueBadge, trailingLabel, trailingMeta, trailingBadge].filter(Boolean);
  // A third line is wide, and would cut the name that the row is about.
  const isStacked = props.stacked || density.stackTitleAndPrice || trailingLines.length > 2;
  const side = compactHorizontal ? 8 : variant === 'inset' ? 14 : 16;
  const trailing = trailingLines.length > 0 ? <Trailing {...props} isStacked={isStacked} side={side} /> : null;

  const look: StyleProp<ViewStyle> = [
    styles.row,
    { minHeight: density.controlMinHeight + (fieldAccountCompact ? 4 : 16), paddingVertical: density.space.sm },
    { paddingHorizontal: side },
    selected && { backgroundColor: colors.primarySoft },
  ];
  const content = (
    <>
      {props.leading ?? <Avatar {...props} size={fieldAccountCompact ? SMALL_AVATAR : AVATAR} />}
      <View style={styles.texts}>
        <View style={styles.titleLine}>
          <Text
            // Its last word may be all that tells two outlets apart.
            numberOfLines={3}
            style={[styles.title, { color: selected ? colors.primary : colors.neutralStrong }]}
          >
            {title}
          </Text>
          {titleBadge ? <RowTag label={titleBadge} tone="neutral" /> : null}
        </View>
        {subtitle ? (
          <Text
            numberOfLines={props.subtitleWraps ? undefined : density.metaNumberOfLines}
            adjustsFontSizeToFit={subtitleAdjustsFontSize}
            minimumFontScale={0.8}
            style={[styles.subtitle, { color: colors.neutral }]}
          >
            {props.subtitleWraps ? <Facts>{subtitle}</Facts> : subtitle}
          </Text>
        ) : null}
        {isStacked ? trailing : null}
      </View>
      {isStacked ? null : trailing}
      {showChevron ? <Icon name="chevron-forward" size={16} color={colors.neutralSubtle} /> : null}
    </>
  );
  if (!onPress)
    return (
      <View accessibilityLabel={props.accessibilityLabel} style={[look, style]}>
        {content}
      </View>
    );
  return (
    <Pressable
      role="button"
      accessibilityLabel={props.accessibilityLabel ?? spokenText(props)}
      aria-current={selected || undefined}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        look,
        hovered && !selected && rowHighlight(colors),
        pressed && styles.pressed,
        style,
      ]}
    >
      {content}
    </Pressable>
  );
}

function spokenText(row: AvatarListRowProps): string {
  const amount = row.trailingFull ?? row.trailingValue;
  const parts = [row.title, row.titleBadge, row.subtitle, amount, row.trailingValueBadge, row.trailingLabel];
  return [...parts, row.trailingMeta, row.trailingBadge].filter(Boolean).join(', ');
}

function Avatar({ title, avatarSeed, avatarImageUrl, avatarIcon, size }: AvatarListRowProps & { size: number }) {
  const isDark = useThemeColor().mode === 'dark';
  const { background, foreground } = getThemeAvatarPalette(avatarSeed || title, isDark);
  const box = { width: size, height: size, backgroundColor: background };
  const initials = avatarIcon ? (
    <Icon name={avatarIcon} size={size / 2} color={foreground} />
  ) : (
    <Initials name={title} color={foreground} within={size} />
  );
  if (!avatarImageUrl) return <View style={[styles.avatar, box, { borderRadius: size / 2 }]}>{initials}</View>;
  return (
    <ProductImage
      imageUrl={avatarImageUrl}
      size="thumbnail"
      showLoading={false}
      borderRadius={size / 2}
      style={box}
      fallback={initials}
    />
  );
}

interface TrailingProps extends AvatarListRowProps {
  isStacked: boolean;
  /** The row's inner spacing, which is no room for the amount. */
  side: number;
}

function Trailing({ isStacked, side, trailingTone = 'neutral', ...row }: TrailingProps) {
  const colors = useThemeColor();
  const color = toneColor(trailingTone, colors);
  const valueStyle = [styles.value, row.outstandingRow && styles.outstanding];
  const { shown, probe } = useFittingMoney(row.trailingFull ?? row.trailingValue ?? '', row.trailingValue, valueStyle);
  return (
    <>
      {/* Measures the room that the column may take, which its own width doesn't tell. */}
      <View style={isStacked ? null : [styles.room, { left: side, right: side }]}>
        <View style={isStacked ? null : styles.share}>
          <View style={styles.spare}>{probe}</View>
        </View>
      </View>
      <View style={isStacked ? styles.stacked : styles.trailing}>
        {shown ? (
          <Text numberOfLines={1} style={[valueStyle, { color }]}>
            {shown}
          </Text>
        ) : null}
        {row.trailingValueBadge ? (
          <RowTag label={row.trailingValueBadge} tone={row.trailingValueBadgeTone ?? 'neutral'} />
        ) : null}
        {row.trailingBadge ? <RowTag label={row.trailingBadge} tone={row.badgeTone ?? trailingTone} /> : null}
        {row.trailingLabel ? (
          <Text
            numberOfLines={1}
            style={[styles.label, { color: trailingTone === 'neutral' ? colors.neutral : color }]}
          >
            {row.trailingLabel}
          </Text>
        ) : null}
        {row.trailingMeta ? (
          // It may end in an amount, which is never cut.
          <Text numberOfLines={2} style={[styles.meta, { color: colors.neutral }]}>
            {row.trailingMeta}
          </Text>
        ) : null}
      </View>
    </>
  );
}

/** Smaller than a status badge, so that it stays beside a text. */
function RowTag({ label, tone }: { label: string; tone: BadgeTone }) {
  const { background, foreground } = resolveBadgeColors(tone, useThemeColor());
  return (
    <View style={[styles.tag, { backgroundColor: background }]}>
      <Text numberOfLines={1} style={[styles.tagText, { color: foreground }]}>
        {label}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, outlineOffset: -3 },
  pressed: { opacity: OPACITY.pressedCard },
  avatar: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  // A tag that would cut the title goes under it.
  titleLine: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 6, rowGap: 2 },
  title: { flexShrink: 1, fontSize: FONT_SIZE.md, fontWeight: '600' },
  subtitle: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
  room: { position: 'absolute', top: 0 },
  share: { width: TRAILING_SHARE },
  // An amount that is a hair too wide counts as fitting, and would lose its last digits.
  spare: { marginRight: 2 },
  trailing: { maxWidth: TRAILING_SHARE, alignItems: 'flex-end', gap: 2 },
  stacked: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8, rowGap: 2 },
  value: { fontSize: FONT_SIZE.md, fontWeight: '600', fontVariant: ['tabular-nums'] },
  outstanding: { fontWeight: '700' },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '600' },
  meta: { fontSize: FONT_SIZE.sm, fontWeight: '400', fontVariant: ['tabular-nums'], textAlign: 'right' },
  tag: { borderRadius: KIT_RADIUS.pill, paddingHorizontal: 7, paddingVertical: 2 },
  tagText: { fontSize: 12, fontWeight: '700' },
});
