import { View } from 'react-native';

/** Browsers know no touch area beyond a control's edge: an unseen child that reaches over it catches the touch. */
export function HitArea({ by }: { by: number }) {
  if (by <= 0) return null;
  return <View aria-hidden style={{ position: 'absolute', top: -by, right: -by, bottom: -by, left: -by }} />;
}
