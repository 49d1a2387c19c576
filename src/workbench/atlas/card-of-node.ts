import type { SectionWorktree } from "#common/operations/section-operations.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { getCardContext, patchActiveVisualCard, setActiveVisualCard } from "../card-context/card-context-store.ts";
import { completeCard, type VisualIdeCard } from "../card-context/visual-card.ts";
import { appAtlas, type AppAtlas } from "./app-atlas.ts";
import { findAtlasPath } from "./atlas-subtree.ts";
import type { AtlasNode } from "./atlas-types.ts";
import { atlasTree, findAssignment } from "./atlas-views.ts";

/** Makes a place of the map the one that the owner works on. */
export function chooseAtlasNode(node: AtlasNode): void {
  const card = cardOfNode(node, appAtlas.getState());
  // Choosing it again keeps what he has picked in it.
  if (getCardContext().activeCard?.cardId === node.id) patchActiveVisualCard(card);
  else setActiveVisualCard({ ...card, hasRuntimeFault: node.hasRuntimeFault });
}

/** Keeps files, bot and folder of the card at work as the map has them; gives back what ends that. */
export function startCardOfMap(): () => void {
  return appAtlas.subscribe((atlas) => {
    // Two apps may both have a "Home": the map turns to another project a moment after the screen.
    if (atlas.cwd !== (projectOnScreen()?.path ?? atlas.cwd)) return;
    const context = getCardContext();
    const { activeCard } = context;
    const node = activeCard && findAtlasPath(allNodes(atlas), activeCard.cardId).at(-1);
    if (!node) return;
    const card = cardOfNode(node, atlas);
    // The map knows nothing of how the page runs.
    if (activeCard.hasRuntimeFault) delete card.status;
    const next = completeCard({ ...activeCard, ...card }, context);
    if (JSON.stringify(next) !== JSON.stringify(activeCard)) patchActiveVisualCard(card);
  });
}

/** The folder of its own in which a place is worked on: its own, or that of the section around it. */
export function findWorktree(path: readonly Pick<AtlasNode, "id" | "route">[], worktrees: readonly SectionWorktree[]): SectionWorktree | undefined {
  const unfinished = worktrees.filter(({ status }) => status !== "merged");
  return path
    .toReversed()
    .map(({ id, route }) => unfinished.find(({ sectionId, sectionRoute }) => sectionId === id || (route !== "" && sectionRoute === route)))
    .find(Boolean);
}

function cardOfNode(node: AtlasNode, atlas: AppAtlas): Partial<VisualIdeCard> {
  const path = findAtlasPath(allNodes(atlas), node.id);
  const assignment = path.toReversed().map((place) => findAssignment(place, atlas.assignments)).find(Boolean);
  const worktree = findWorktree(path, atlas.worktrees);
  const { slug, title, route, status, progressPct, files, ghostPlannedFiles, sharedSpineFiles } = node;
  return {
    cardId: node.id, slug, title, route, status, progressPct, files, ghostPlannedFiles, sharedSpineFiles,
    assignedBotId: assignment?.botId ?? null,
    assignedBotName: assignment?.botName ?? null,
    activeWorktreePath: worktree?.path ?? null,
    activeWorktreeBranch: worktree?.branchName ?? null,
  };
}

function allNodes({ index, assignments }: AppAtlas): AtlasNode[] {
  return index ? [...atlasTree({ index, assignments }, "human_tree"), ...atlasTree({ index, assignments }, "architecture")] : [];
}
