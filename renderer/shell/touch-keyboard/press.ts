// A press is lost when its button moves away under the finger. Whatever moves the page waits for the end of the press.

/** A touch sends its click a moment after the finger is up. A long press and a disabled button send none. */
const longestClickDelayMs = 300;

let isPressing = false;
let waiting: (() => void)[] = [];

/** Runs at once, or as soon as the current press has found its target. */
export function afterPress(work: () => void): void {
  if (isPressing) waiting.push(work);
  else work();
}

/** Reports where each press began, once it is over. A finger that scrolls has pressed nothing. */
export function watchPresses(onPress: (pressed: Node) => void): () => void {
  const watching = new AbortController();
  const options = { capture: true, signal: watching.signal };
  let pressed: Node | null = null;
  let clickTimeout: ReturnType<typeof setTimeout> | undefined;

  function begin(event: PointerEvent) {
    clearTimeout(clickTimeout);
    isPressing = true;
    pressed = event.target as Node;
  }
  function awaitClick() {
    clickTimeout = setTimeout(end, longestClickDelayMs);
  }
  function cancel() {
    pressed = null;
    end();
  }
  /** A second tap that was dropped (`DoublePressGuard`) has pressed nothing either. */
  function click(event: MouseEvent) {
    if (event.defaultPrevented) cancel();
    else end();
  }
  function end() {
    clearTimeout(clickTimeout);
    const [target, works] = [pressed, waiting];
    [isPressing, pressed, waiting] = [false, null, []];
    if (target) onPress(target);
    for (const work of works) work();
  }

  addEventListener("pointerdown", begin, options);
  addEventListener("pointerup", awaitClick, options);
  addEventListener("pointercancel", cancel, options);
  addEventListener("click", click, options);
  // A press whose end went elsewhere, as into the list of a select, must not hold up the next field.
  addEventListener("keydown", end, options);
  return () => {
    watching.abort();
    waiting = [];
    cancel();
  };
}
