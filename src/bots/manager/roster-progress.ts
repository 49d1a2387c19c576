/*
 * Sums up a checklist for the roster: 1 of 3 steps done gives 33 percent, while without steps the
 * active bot shows 100 and another 0.
 */
import { countDone, type Checklist } from "./checklist.ts";

interface RosterEntry {
  percent: number;
  /** What the bot is doing. */
  step?: string;
  isWorking: boolean;
}

export function rosterEntryOf(checklist: Checklist = [], isActive: boolean): RosterEntry {
  const current = checklist.find(({ status }) => status === "in_progress");
  const idle = isActive ? 100 : 0;
  return {
    percent: checklist.length > 0 ? Math.round((countDone(checklist) / checklist.length) * 100) : idle,
    step: current?.step,
    isWorking: current !== undefined,
  };
}
