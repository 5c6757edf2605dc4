/*
 * Lays out the strip that the register's notices share: an icon with a title and subtitle, and the
 * caller's buttons beside or below them. The tone settles the colours, and a warning also gets the
 * alert role for screen readers. It holds no state; what a button does is up to the caller.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { Hint } from '@/components/kit/Words';
import { resolveBannerColors } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

interface NoticeStripProps {
  tone: 'info' | 'warning';
  icon: IconName;
  title: string;
  /**
   * May be a component that gives text, as the running time of a visit, which then updates without
   * the strip.
   */
  subtitle: ReactNode;
  /** Its buttons; on a phone they may go under the words. */
  children?: ReactNode;
}

/** From edge to edge under the register's header. */
export function NoticeStrip({ tone, icon, title, subtitle, children }: NoticeStripProps) {
  const colors = useThemeColor();
  const look = resolveBannerColors(tone, colors);
  return (
    <View
      role={tone === 'warning' ? 'alert' : undefined}
      style={[styles.strip, { backgroundColor: look.background, borderColor: look.border }]}
    >
      <View style={styles.message}>
        <Icon name={icon} size={22} color={look.icon} />
        <View style={styles.words}>
          <AppText variant="sm" weight="semiBold" numberOfLines={2} style={{ color: look.foreground }}>
            {title}
          </AppText>
          <Hint numberOfLines={2}>{subtitle}</Hint>
        </View>
      </View>
      <View style={styles.buttons}>{children}</View>
    </View>
  );
}

/**
 * The words ask for 200 points and take what is left over. On a window of 360, less 32 of padding
 * and the gap of 4, that leaves 124 for the buttons; wider ones wrap onto a line below, where
 * flex-end keeps them at the right.
 */
const styles = StyleSheet.create({
  strip: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    gap: 4,
    paddingHorizontal: 16,
    paddingVertical: 8,
    borderBottomWidth: 1,
  },
  message: { flexGrow: 1, flexBasis: 200, flexDirection: 'row', alignItems: 'center', gap: 12 },
  words: { flex: 1 },
  buttons: {
    flexShrink: 1,
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    alignItems: 'center',
    alignContent: 'center',
    gap: 8,
  },
});
