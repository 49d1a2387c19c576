import { openMissionDesk } from "#devices/fleet/remote/mission-desk.ts";
import { followPageOfWork } from "./page-of-work.ts";

/** The owner sees on his phone how far the work here is, and decides there. Gives back what ends that. */
export function servePhone(): () => void {
  const stops = [openMissionDesk(async (path, body) => (await import("./answer-phone.ts")).answerPhone(path, body)), followPageOfWork()];
  return () => stops.forEach((stop) => stop());
}
