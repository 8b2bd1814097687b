import { useCallback } from "react";
import { type NavigateOptions, type To, useNavigate } from "react-router";
import { useIsMounted } from "./use-is-mounted.ts";

/** Navigates to another page. It does nothing once the user has left this one, for example during a slow save. */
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
