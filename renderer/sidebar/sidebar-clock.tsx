import { useEffect, useState } from "react";
import { clockText } from "../documents/index.ts";

/** The local time, to the minute. */
export function SidebarClock() {
  const [time, setTime] = useState(() => clockText(new Date()));
  useEffect(() => {
    const timer = setInterval(() => setTime(clockText(new Date())), 1000);
    return () => clearInterval(timer);
  }, []);
  return <time className="sidebar-clock">{time}</time>;
}
