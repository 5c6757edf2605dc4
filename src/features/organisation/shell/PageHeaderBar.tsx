/*
 * Puts together the header for the current page from what the page declared, the title its address
 * gives and a way back. A back button is offered just where the menu in view has no entry for this
 * address.
 */
import { usePathname } from 'expo-router';
import { use } from 'react';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { MenuPlacesContext } from '@/components/navigation/frame-menu';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { MerchantPageHeader } from '@/components/organisation/chrome/MerchantPageHeader';
import type { MerchantPageHeaderValue } from '@/components/organisation/shell/context';
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';
import { normalizeNavPath } from '@/lib/navigation/paths';
import { topSafePadding } from '@/theme/safe-area';

/** The header that the page in front has declared. */
export function PageHeaderBar({ header, title }: { header: MerchantPageHeaderValue; title: string }) {
  const paddingTop = topSafePadding(useSafeAreaInsets().top, 12);
  const goBack = useSafeBackHandler(CONTROL_CENTRE_HOME_HREF);
  // The set holds normalized addresses, so the pathname must be normalized too or an equal place
  // could be missed.
  const isInMenu = use(MenuPlacesContext).has(normalizeNavPath(usePathname()));
  const onBack = isInMenu ? null : goBack;
  const style = { paddingTop, paddingHorizontal: 16, paddingBottom: 8 };
  // The spread comes after title and onBack, so a page may replace either; style comes last and
  // stays the bar's own.
  return <MerchantPageHeader title={title} onBack={onBack} {...header} style={style} />;
}
