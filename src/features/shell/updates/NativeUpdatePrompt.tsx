/** A page has no package to replace, and doesn't load the code for it. */
export function NativeUpdatePrompt(_props: { pathname: string }) {
  return null;
}
