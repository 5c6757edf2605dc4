/** The tab opens the side drawer; there is no screen behind it. */
export default function DrawerPlaceholderScreen() {
  return null;
}
