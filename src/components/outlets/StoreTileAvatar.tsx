/*
 * Draws a round mark for an outlet: its logo when there is a URL that loads, otherwise letters on
 * a tinted disc. A failed load sets a flag, and the next render takes the second branch, so a
 * broken image doesn't stay on screen.
 */
import { useState } from 'react';
import { Image, StyleSheet, View } from 'react-native';
import { Initials } from '@/components/kit/Initials';
import { API_BASE_URL } from '@/constants/api';
import { withServerHost } from '@/lib/catalog/product-images';
import { useThemeColor } from '@/theme/theme-store';

interface StoreTileAvatarProps {
  name: string;
  logoUrl: string | null;
  size: number;
}

/** An outlet's logo, or the first letters of its name. */
export function StoreTileAvatar({ name, logoUrl, size }: StoreTileAvatarProps) {
  const colors = useThemeColor();
  const [hasFailed, setHasFailed] = useState(false);
  // Shared by both branches, so falling back to letters doesn't shift the layout.
  const round = { width: size, height: size, borderRadius: size / 2 };
  if (logoUrl && !hasFailed) {
    return (
      <Image
        source={{ uri: withServerHost(logoUrl, API_BASE_URL) }}
        resizeMode="cover"
        onError={() => setHasFailed(true)}
        style={[round, { backgroundColor: colors.surfaceMuted }]}
      />
    );
  }
  // Surrounding spaces are cut first: " Osu " gives "OS", and a blank name gives "ST". At size 50
  // the letters are 18 high.
  return (
    <View aria-hidden style={[styles.mark, round, { backgroundColor: colors.primarySoft }]}>
      <Initials
        letters={name.trim().slice(0, 2).toUpperCase() || 'ST'}
        color={colors.primary}
        within={size}
        fontSize={size * 0.36}
      />
    </View>
  );
}

const styles = StyleSheet.create({ mark: { alignItems: 'center', justifyContent: 'center' } });
