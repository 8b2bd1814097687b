/** The words of a class attribute: `classNames("button", size, isActive && "active")`. */
export function classNames(...words: (string | false | null | undefined)[]): string {
  return words.filter(Boolean).join(" ");
}
