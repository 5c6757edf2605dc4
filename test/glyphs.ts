/** Stands in for the icon font, which draws nothing that a test could read. */
export default function Glyph() {
  return null;
}
