import { createContext, useContext, useSyncExternalStore } from "react";
import type { TillState } from "./state.ts";
import type { Till } from "./till.ts";

export const TillContext = createContext<Till | null>(null);

/** The till, for calling actions. A component that only takes this is not drawn again when the state changes. */
export function useTill(): Till {
  const till = useContext(TillContext);
  if (!till) throw new Error("TillContext manquant.");
  return till;
}

/** One value of the state. `select` must return a member of the state or a primitive, never a new object. */
export function useTillValue<Value>(select: (state: TillState) => Value): Value {
  const till = useTill();
  return useSyncExternalStore(till.subscribe, () => select(till.get()));
}

/** The whole state, for small components that read much of it. */
export const useTillState = (): TillState => useTillValue((state) => state);
