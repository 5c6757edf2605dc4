const LONGEST_SLUG = 120;

/** The name as it can stand in an address: "Rice Bag 50kg (White)" is "rice-bag-50kg-white". */
export function slugifyMediaName(value: string | null | undefined, fallback = 'image'): string {
  const slug = (value || fallback)
    .toLowerCase()
    .trim()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, LONGEST_SLUG);
  return slug || fallback;
}
