import { useState } from "react";

interface Typed {
  text: string;
  /** What the value became by typing; absent until the page has drawn it. */
  value?: string;
}

/**
 * The text of a field whose value may be tidied as it is stored: what was typed stays as it is while the field has the
 * focus, and the value shows afterwards. A value that changes by itself, such as a cleared search, shows at once.
 */
export function useTypedText(value: string) {
  const [typed, setTyped] = useState<Typed | null>(null);
  if (typed && typed.value === undefined) setTyped({ ...typed, value });
  else if (typed && typed.value !== value) setTyped(null);
  return {
    text: typed?.text ?? value,
    type: (text: string) => setTyped({ text }),
    leave: () => setTyped(null),
  };
}
