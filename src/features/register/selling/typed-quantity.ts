let takeOver: (() => void) | null = null;

/** The open quantity editor lends its figure to whatever closes it from outside. The returned function ends that. */
export function holdTypedQuantity(take: () => void): () => void {
  takeOver = take;
  return () => {
    if (takeOver === take) takeOver = null;
  };
}

export const takeTypedQuantity = (): void => takeOver?.();
