import { deviceSpecMonitor } from "#models/local/device-spec-monitor.ts";

/** In lite mode nothing moves and nothing is blurred: `motion.css` reads this mark. Gives back what ends it. */
export function followLiteMode(): () => void {
  const mark = () => document.documentElement.toggleAttribute("data-lite", deviceSpecMonitor.isLiteMode());
  mark();
  const ends = [deviceSpecMonitor.subscribe(mark), deviceSpecMonitor.followOtherWindows()];
  return () => ends.forEach((end) => end());
}
