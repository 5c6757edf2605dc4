import { StyleSheet } from 'react-native';
import { Text } from '@/components/base/Text';
import { getInitials } from '@/lib/text/initials';
import { FONT_SIZE } from '@/theme/type-scale';
import { useTextEnlargement } from '@/theme/use-type-scale';

/** Letters wider than this share of their box would touch its edge. */
const LARGEST_SHARE = 0.42;

interface InitialsProps {
  name?: string | null;
  /** In place of those of the name. */
  letters?: string;
  color: string;
  /** The width of the box they stand in: large text grows no further than it allows. */
  within: number;
  fontSize?: number;
}

export function Initials({ name, letters = getInitials(name), color, within, fontSize = FONT_SIZE.sm }: InitialsProps) {
  const enlarged = useTextEnlargement('sm');
  return (
    <Text
      aria-hidden
      numberOfLines={1}
      style={[styles.initials, { color, fontSize: Math.min(fontSize, (within * LARGEST_SHARE) / enlarged) }]}
    >
      {letters}
    </Text>
  );
}

const styles = StyleSheet.create({ initials: { fontWeight: '700', letterSpacing: 0.2 } });
