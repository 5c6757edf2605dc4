/** Runs the function as a task of its own. Here `setImmediate` would run before the screen gets its turn. */
export const nextTask = (resume: () => void): void => {
  setTimeout(resume, 0);
};
