import { useThemeColor } from '@/theme/theme-store';

/** By day the header wears the brand's colour; by night that would glare. */
export function useHeaderLook() {
  const colors = useThemeColor();
  return colors.mode === 'dark'
    ? { background: colors.backgroundStrong, button: { color: colors.neutralStrong, fill: colors.surface } }
    : { background: colors.primary, button: { color: colors.primaryOnSurface, fill: 'rgba(255,255,255,0.14)' } };
}
