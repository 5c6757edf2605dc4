import { type SitemapType, useSitemap } from 'expo-router';
import { normalizeNavPath } from '@/lib/navigation/paths';

const screensOf = ({ href, children, isInternal }: SitemapType): string[] => {
  if (children.length > 0) return children.flatMap(screensOf);
  return isInternal || typeof href !== 'string' ? [] : [normalizeNavPath(href)];
};

/** Whether a route file answers to an address without parameters: what leads there shows once that file exists. */
export function useScreenExists(): (href: string) => boolean {
  const root = useSitemap();
  const screens = new Set(root ? screensOf(root) : []);
  return (href) => screens.has(normalizeNavPath(href));
}
