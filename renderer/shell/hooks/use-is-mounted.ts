import { useCallback, useEffect, useRef } from "react";

/** Tells a late reply whether the page or dialog that asked for it is still shown. */
export function useIsMounted(): () => boolean {
  const isMounted = useRef(true);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);
  return useCallback(() => isMounted.current, []);
}
