import { openMissionDesk } from "#devices/fleet/remote/mission-desk.ts";

/** The owner sees on his phone how far the work here is, and decides there. Gives back what ends that. */
export function servePhone(): () => void {
  return openMissionDesk(async (path, body) => (await import("./answer-phone.ts")).answerPhone(path, body));
}
