/*
 * Small text and button pieces shared by the walk-up panes, so that colours and weights are set in
 * one place. ScreenLink builds on GhostButton and adds navigation.
 */
import { useRouter } from 'expo-router';
import { StyleSheet } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { useThemeColor } from '@/theme/theme-store';

/**
 * With `grows` the text takes the free width of its row and is cut to one line; otherwise it
 * wraps. Tabular figures keep digits equally wide, so amounts line up.
 */
export function Strong({ text, grows }: { text: string; grows?: boolean }) {
  const colors = useThemeColor();
  return (
    <AppText
      weight="semiBold"
      numberOfLines={grows ? 1 : undefined}
      style={[styles.figures, grows && styles.grows, { color: colors.neutralStrong }]}
    >
      {text}
    </AppText>
  );
}

export function Aside({ text }: { text: string }) {
  return <Hint>{text}</Hint>;
}

export function GhostButton({ title, icon, onPress }: { title: string; icon: IconName; onPress(): void }) {
  const colors = useThemeColor();
  const mark = <Icon name={icon} size={18} color={colors.primary} />;
  return (
    <Button variant="ghost" size="sm" accessibilityLabel={title} icon={mark} onPress={onPress}>
      <AppText weight="semiBold" style={{ color: colors.primary }}>
        {title}
      </AppText>
    </Button>
  );
}

/** Draws nothing while its screen doesn't exist. */
export function ScreenLink({ title, icon, href }: { title: string; icon: IconName; href: string }) {
  const router = useRouter();
  const exists = useScreenExists();
  // The check guards the push as well: a button for a route that isn't there is never drawn, so it
  // can't be pressed.
  return exists(href) ? <GhostButton title={title} icon={icon} onPress={() => router.push(href)} /> : null;
}

const styles = StyleSheet.create({ grows: { flex: 1 }, figures: { fontVariant: ['tabular-nums'] } });
