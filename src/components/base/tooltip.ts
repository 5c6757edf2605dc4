/** For `ref`: in a browser the hint shows under a resting pointer. */
export const withTooltip = (hint: string) => (node: unknown) => {
  if (typeof HTMLElement !== 'undefined' && node instanceof HTMLElement) node.title = hint;
};
