/*
 * Joins the mission operations to the tools that carry them out. The outer call takes the tools
 * once, and the inner one makes the handlers for a single window. Most handlers run inside
 * outcomeOf, with lookups that may throw placed within its callback. Only the picture of a tab
 * needs the window's id.
 */
import type { MissionOperations } from "#common/operations/mission-operations.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";
import type { AppPictures } from "./app-pictures.ts";
import type { PhonePairing } from "./phone-pairing.ts";
import { readWorkspaceFacts } from "./workspace-facts.ts";

type Offered = Pick<MissionOperations, "missionGetWorkspaceFacts" | "missionGetRemoteStatus" | "missionSetRelay" | "missionPicturePage" | "missionPictureTab">;

/** In pixels. It is looked at on a phone, and taken again and again. */
const tabWidth = 1280;

interface PicturedTab {
  /** Null when the page gives none. */
  takeSmallPicture(maxWidth: number): Promise<Buffer | null>;
}

interface MissionTools {
  projects: Pick<ProjectRegistry, "folderOf">;
  pairing: PhonePairing;
  pictures: Pick<AppPictures, "take">;
  /** As that window of the studio has it. */
  findTab: (webContentsId: number, windowId: string) => PicturedTab | undefined;
}

/**
 * The tools are shared by the windows, while the id is bound for each, so a tab is looked up as
 * its own window has it.
 */
export function missionFamily({ projects, pairing, pictures, findTab }: MissionTools): (window: { id: string }) => Offered {
  return ({ id: windowId }) => ({
    missionGetWorkspaceFacts: ({ cwd, since }) => outcomeOf(() => readWorkspaceFacts(projects.folderOf(cwd), since)),
    missionGetRemoteStatus: () => pairing.status(),
    missionSetRelay: ({ url }) => outcomeOf(() => pairing.setRelay(url)),
    missionPicturePage: ({ url }) => outcomeOf(async () => ({ picture: await pictures.take(url) })),
    missionPictureTab: ({ webContentsId }) => outcomeOf(async () => {
      // An unknown tab gives undefined and a page without a picture gives null; both end in the
      // same error.
      const picture = await findTab(webContentsId, windowId)?.takeSmallPicture(tabWidth);
      if (!picture) throw new Error("The page gives no picture at the moment.");
      return { dataUrl: `data:image/jpeg;base64,${picture.toString("base64")}` };
    }),
  });
}
