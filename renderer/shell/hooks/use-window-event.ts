import { useEffect, useEffectEvent } from "react";

/** Listens to an event of the window, one of its own or one of `window-events.ts`, while the component is shown. */
export function useWindowEvent<Name extends keyof WindowEventMap>(
  name: Name,
  listener: (event: WindowEventMap[Name]) => void,
): void;
export function useWindowEvent(name: string, listener: (event: Event) => void): void;
export function useWindowEvent(name: string, listener: (event: never) => void): void {
  const onEvent = useEffectEvent(listener as (event: Event) => void);
  useEffect(() => {
    const listen = (event: Event) => onEvent(event);
    window.addEventListener(name, listen);
    return () => window.removeEventListener(name, listen);
  }, [name]);
}
