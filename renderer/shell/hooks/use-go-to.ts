import { useCallback, useEffect, useRef } from "react";
import { type NavigateOptions, type To, useNavigate } from "react-router";

/** Leads from this page to another one, but no more once it was left, as while its save was on its way. */
export function useGoTo() {
  const navigate = useNavigate();
  const isLeft = useRef(false);
  useEffect(() => {
    isLeft.current = false;
    return () => {
      isLeft.current = true;
    };
  }, []);
  return useCallback(
    (to: To, options?: NavigateOptions) => {
      if (!isLeft.current) void navigate(to, options);
    },
    [navigate],
  );
}
