/*
 * Draws a filled circle with up to two capital letters: " maria " gives MA, and a missing or blank
 * name gives US. Screen readers skip it, so the name has to stand nearby as text.
 */
import { StyleSheet, View } from 'react-native';
import { Initials } from '@/components/kit/Initials';
import { useThemeColor } from '@/theme/theme-store';

/** A person's round mark, with the first letters of their user name. */
export function UserMark({ username, size }: { username?: string | null; size: number }) {
  const colors = useThemeColor();
  // Half the size as radius makes the circle: 48 gives 24.
  const round = { width: size, height: size, borderRadius: size / 2, backgroundColor: colors.primary };
  return (
    <View aria-hidden style={[styles.mark, round]}>
      <Initials
        letters={(username?.trim().slice(0, 2) || 'US').toUpperCase()}
        color={colors.primaryOnSurface}
        within={size}
        fontSize={size * 0.36}
      />
    </View>
  );
}

const styles = StyleSheet.create({ mark: { alignItems: 'center', justifyContent: 'center' } });
