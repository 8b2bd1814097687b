/**
 * Returns the source text of a function call, to be run in a page. The function can't refer to anything outside itself.
 */
export function callText<Args extends readonly unknown[]>(called: (...args: Args) => unknown, ...args: Args): string {
  return `(${called})(${args.map((argument) => JSON.stringify(argument)).join(",")})`;
}
