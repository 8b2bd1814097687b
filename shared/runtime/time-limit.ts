/** The outcome of the work, or the given failure when it takes too long. The work itself is not stopped. */
export async function withinTimeLimit<T>(work: Promise<T>, limitMs: number, failure: () => Error): Promise<T> {
  const expired = Promise.withResolvers<never>();
  const timer = setTimeout(() => expired.reject(failure()), limitMs);
  try {
    return await Promise.race([work, expired.promise]);
  } finally {
    clearTimeout(timer);
  }
}
