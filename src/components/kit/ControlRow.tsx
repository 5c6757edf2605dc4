import { useState } from 'react';
import { View, type ViewProps } from 'react-native';
import { rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

/** A row with several controls: all of it answers to the pointer, not only what opens it. */
export function ControlRow({ style, ...view }: ViewProps) {
  const colors = useThemeColor();
  const [isPointedAt, setIsPointedAt] = useState(false);
  return (
    <View
      {...view}
      onPointerEnter={() => setIsPointedAt(true)}
      onPointerLeave={() => setIsPointedAt(false)}
      style={[style, isPointedAt && rowHighlight(colors)]}
    />
  );
}
