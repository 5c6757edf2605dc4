/** Fails with the message when the step takes longer. The step itself goes on. */
export function withinTime<T>(step: Promise<T>, ms: number, message: string): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(message)), ms);
    step.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
