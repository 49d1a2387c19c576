import type { MissionOperations } from "#common/operations/mission-operations.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";
import type { PhonePairing } from "./phone-pairing.ts";
import { readWorkspaceFacts } from "./workspace-facts.ts";

type Offered = Pick<MissionOperations, "missionGetWorkspaceFacts" | "missionGetRemoteStatus" | "missionSetRelay">;

export function missionFamily(projects: Pick<ProjectRegistry, "folderOf">, pairing: PhonePairing): () => Offered {
  const operations: Offered = {
    missionGetWorkspaceFacts: ({ cwd, since }) => outcomeOf(() => readWorkspaceFacts(projects.folderOf(cwd), since)),
    missionGetRemoteStatus: () => pairing.status(),
    missionSetRelay: ({ url }) => outcomeOf(() => pairing.setRelay(url)),
  };
  return () => operations;
}
