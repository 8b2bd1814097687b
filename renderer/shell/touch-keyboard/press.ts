// A press is lost when its button moves away under the finger. Whatever moves the page waits for the end of the press.

/** A touch sends its click a moment after the finger is up. A long press and a disabled button send none. */
const longestClickDelayMs = 300;
/** A finger that lies there longer while another one taps is a hand that rests. */
const longestPressMs = 600;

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
  /** The pointers that are down. */
  const down = new Map<number, { pressed: Node; sinceMs: number }>();
  let lifted: Node[] = [];
  let clickTimeout: ReturnType<typeof setTimeout> | undefined;

  function begin({ pointerId, target, timeStamp }: PointerEvent) {
    clearTimeout(clickTimeout);
    isPressing = true;
    down.set(pointerId, { pressed: target as Node, sinceMs: timeStamp });
  }
  function awaitClick({ pointerId }: PointerEvent) {
    const press = down.get(pointerId);
    if (press) lifted.push(press.pressed);
    down.delete(pointerId);
    clearTimeout(clickTimeout);
    clickTimeout = setTimeout(endIfLast, longestClickDelayMs);
  }
  function cancel({ pointerId }: PointerEvent) {
    down.delete(pointerId);
    endIfLast();
  }
  /** A second tap that was dropped (`DoublePressGuard`) has pressed nothing either. */
  function click(event: MouseEvent) {
    if (event.defaultPrevented) lifted = [];
    endIfLast();
  }
  /** The page must not move under another finger either. */
  function endIfLast() {
    const isPressed = [...down.values()].some(({ sinceMs }) => performance.now() - sinceMs < longestPressMs);
    if (!isPressed) end();
  }
  function endAll() {
    lifted.push(...[...down.values()].map(({ pressed }) => pressed));
    down.clear();
    end();
  }
  function end() {
    clearTimeout(clickTimeout);
    const [targets, works] = [lifted, waiting];
    [isPressing, lifted, waiting] = [false, [], []];
    for (const target of targets) onPress(target);
    for (const work of works) work();
  }

  addEventListener("pointerdown", begin, options);
  addEventListener("pointerup", awaitClick, options);
  addEventListener("pointercancel", cancel, options);
  addEventListener("click", click, options);
  // A press whose end went elsewhere, as into the list of a select, must not hold up the next field.
  addEventListener("keydown", endAll, options);
  return () => {
    watching.abort();
    waiting = [];
    lifted = [];
    end();
  };
}
