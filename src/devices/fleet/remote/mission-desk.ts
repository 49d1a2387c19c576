import type { PeerPath } from "#common/fleet/door-protocol.ts";

/** Tells the owner's phone of the work here, and takes his decisions. Gives what the phone gets. */
type MissionDesk = (path: PeerPath, body: unknown) => Promise<object>;

let desk: MissionDesk | null = null;

/** Plans, projects and releases stand in rooms above this one. Gives back what ends it. */
export function openMissionDesk(next: MissionDesk): () => void {
  desk = next;
  return () => {
    if (desk === next) desk = null;
  };
}

export async function askMissionDesk(path: PeerPath, body: unknown): Promise<object> {
  return desk ? desk(path, body) : { ok: false, error: "This computer tells nothing of its work at the moment." };
}
