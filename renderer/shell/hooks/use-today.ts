import { useEffect, useState } from "react";
import { dayOf } from "../../../shared/days.ts";

const minuteMs = 60_000;

/** The current day, for a page that stays open past midnight. */
export function useToday(): string {
  const [today, setToday] = useState(() => dayOf(new Date()));
  useEffect(() => {
    const timer = setInterval(() => setToday(dayOf(new Date())), minuteMs);
    return () => clearInterval(timer);
  }, []);
  return today;
}
