export function returnQuantityStep(line: { isFractional?: boolean; minSellQuantity?: number | null }): number {
  const least = line.minSellQuantity ?? 0;
  if (!line.isFractional) return 1;
  return least > 0 && least < 1 ? least : 0.1;
}
