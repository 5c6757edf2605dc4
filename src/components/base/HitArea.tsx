import { View } from 'react-native';

/** Browsers know no touch area beyond a control's edge: an unseen child that reaches over it catches the touch. */
export function HitArea({ by }: { by: number }) {
  if (by <= 0) return null;
  // It is placed from inside the control's border.
  const beyond = -by - 1;
  return (
    <View aria-hidden style={{ position: 'absolute', top: beyond, right: beyond, bottom: beyond, left: beyond }} />
  );
}
