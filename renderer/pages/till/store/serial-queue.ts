export type SerialQueue = <Result>(task: () => Promise<Result>) => Promise<Result>;

/** Runs tasks one after another, in the order of their arrival. A task that fails does not stop those behind it. */
export function createSerialQueue(): SerialQueue {
  let tail: Promise<unknown> = Promise.resolve();
  return (task) => {
    const result = tail.then(task);
    tail = result.catch(() => {});
    return result;
  };
}
