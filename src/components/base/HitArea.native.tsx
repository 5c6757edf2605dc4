/** The platform widens the control itself, by its `hitSlop`. */
export function HitArea(_props: { by: number }) {
  return null;
}
