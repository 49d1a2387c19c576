import { projectHub } from "#projects/hub/project-hub.ts";
import { getCardContext } from "./card-context-store.ts";
import type { VisualIdeCard } from "./visual-card.ts";

/** What of his app the owner's words are about. None in a chat that belongs to no project, or to one without files: he may come back to it. */
export function cardAtHand(): VisualIdeCard | null {
  const project = projectHub.getActiveProject();
  const isElsewhere = projectHub.getState().isSetAside || project?.path === "";
  return isElsewhere ? null : getCardContext().activeCard;
}
