/**
 * Runs the function as a task of its own, after taps, timers and painting that wait already. A message, unlike a timer,
 * isn't slowed down in a hidden tab, where an import would otherwise crawl.
 */
export const nextTask: (resume: () => void) => void =
  typeof setImmediate === 'function' ? setImmediate : createMessageTasks();

function createMessageTasks(): (resume: () => void) => void {
  const waiting: (() => void)[] = [];
  const channel = new MessageChannel();
  channel.port1.onmessage = () => waiting.shift()?.();
  return (resume) => {
    waiting.push(resume);
    channel.port2.postMessage(null);
  };
}
