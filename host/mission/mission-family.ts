import type { MissionOperations } from "#common/operations/mission-operations.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";
import type { AppPictures } from "./app-pictures.ts";
import type { PhonePairing } from "./phone-pairing.ts";
import { readWorkspaceFacts } from "./workspace-facts.ts";

type Offered = Pick<MissionOperations, "missionGetWorkspaceFacts" | "missionGetRemoteStatus" | "missionSetRelay" | "missionPicturePage">;

interface MissionTools {
  projects: Pick<ProjectRegistry, "folderOf">;
  pairing: PhonePairing;
  pictures: Pick<AppPictures, "take">;
}

export function missionFamily({ projects, pairing, pictures }: MissionTools): () => Offered {
  const operations: Offered = {
    missionGetWorkspaceFacts: ({ cwd, since }) => outcomeOf(() => readWorkspaceFacts(projects.folderOf(cwd), since)),
    missionGetRemoteStatus: () => pairing.status(),
    missionSetRelay: ({ url }) => outcomeOf(() => pairing.setRelay(url)),
    missionPicturePage: ({ url }) => outcomeOf(async () => ({ picture: await pictures.take(url) })),
  };
  return () => operations;
}
