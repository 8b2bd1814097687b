import { useCallback } from "react";
import { type NavigateOptions, type To, useNavigate } from "react-router";
import { useIsMounted } from "./use-is-mounted.ts";

/** Leads from this page to another one, but no more once it was left, as while its save was on its way. */
export function useGoTo() {
  const navigate = useNavigate();
  const isMounted = useIsMounted();
  return useCallback(
    (to: To, options?: NavigateOptions) => {
      if (isMounted()) void navigate(to, options);
    },
    [navigate, isMounted],
  );
}
