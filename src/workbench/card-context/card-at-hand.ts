import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { getCardContext } from "./card-context-store.ts";
import type { VisualIdeCard } from "./visual-card.ts";

/** What of his app the owner's words are about. None in a chat that belongs to no project, or to one without files. */
export function cardAtHand(project: Pick<ProjectRecord, "id" | "path"> | null = projectOnScreen()): VisualIdeCard | null {
  const isElsewhere = project ? project.path === "" : projectHub.getState().projects.length > 0;
  return isElsewhere ? null : getCardContext(project).activeCard;
}
