/*
 * Shows one section of the app, or a part of it, with its live preview, chat, worktree, plan and
 * files. Two nodes run through the code: `node` is what the owner has chosen, `sectionNode` the
 * root of its path. Status, route, files and plan follow the chosen node, while assigning, pinned
 * ideas and the list of parts stay with the whole section. An element picked in the preview is
 * held here and handed to the chat, and the actions report through the notices that the board
 * passes in.
 */
import { ArrowLeft, MonitorPlay } from "lucide-react";
import { useState } from "react";
import { filterBlueprintToLane } from "#plans/blueprint/blueprint-views.ts";
import type { DroppedAtlasCard } from "#workbench/atlas/atlas-drop.ts";
import { atlasStatusStyle } from "#workbench/atlas/atlas-status-style.ts";
import { findAtlasPath } from "#workbench/atlas/atlas-subtree.ts";
import type { AtlasNode, AtlasSection } from "#workbench/atlas/atlas-types.ts";
import { chooseAtlasNode, findWorktree } from "#workbench/atlas/card-of-node.ts";
import { PlanText } from "#ui/plans/text/PlanText.tsx";
import { Button } from "../../../kit/controls/Button.tsx";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { Fold } from "../../../kit/layout/Fold.tsx";
import { Pill } from "../../../kit/signs/Pill.tsx";
import { writtenText, type DockWorkspacePlan } from "../../app/workspace-plan.ts";
import { PinnedIdeas } from "../../ideas/PinnedIdeas.tsx";
import { SurgicalRewind } from "../SurgicalRewind.tsx";
import { useFileVersions } from "../use-file-versions.ts";
import { archiveSectionPlan } from "./archive-plan.ts";
import type { AssignableBot } from "./assign-section.ts";
import { AssignMenu } from "./AssignMenu.tsx";
import { CardAgentChat, type CardChatMessage } from "./CardAgentChat.tsx";
import { FileNames } from "./FileNames.tsx";
import type { Notices } from "./Notice.tsx";
import { SectionParts } from "./SectionParts.tsx";
import { SectionPreview } from "./SectionPreview.tsx";
import { SectionWork } from "./SectionWork.tsx";
import type { AppMap } from "./use-app-map.ts";

interface SectionDetailProps {
  cwd: string;
  plan: DockWorkspacePlan;
  map: AppMap;
  section: AtlasSection;
  /** The section, or the part of it that the owner has chosen. */
  node: AtlasNode;
  notices: Notices;
  thread: readonly CardChatMessage[];
  onSent: (message: CardChatMessage) => void;
  onAssign: (bot: AssignableBot, card: DroppedAtlasCard) => void;
  onOpenLivePage: () => void;
  onBack: () => void;
}

export function SectionDetail({ cwd, plan, map, section, node, notices, thread, onSent, onAssign, onOpenLivePage, onBack }: SectionDetailProps) {
  // The board keys this component by section id, so another section starts with nothing picked and
  // no rewind open. Going from one part to another within the section keeps both.
  const [pickedElement, setPickedElement] = useState<string | null>(null);
  const [isRewinding, setRewinding] = useState(false);
  // Taken from the index by the section's id, so it covers the whole section even when a part is
  // chosen. Without an index the list is empty.
  const ownFiles = map.atlas.index?.sections.find(({ id }) => id === section.id)?.files ?? [];
  // Decides whether taking back is offered at all; versions that have not arrived count as none.
  const hasVersions = (useFileVersions(cwd, ownFiles)?.versions.length ?? 0) > 0;
  const path = findAtlasPath(map.nodes.human_tree, node.id);
  // Falls back to the node itself when the tree holds no path to it, so the code below can rely on
  // having a section.
  const sectionNode = path[0] ?? node;
  // Searched with the whole path and not just the chosen node. Its folder, if there is one, is
  // what the preview runs in place of `cwd`.
  const worktree = findWorktree(path, map.atlas.worktrees);
  // Compares objects, not ids, so it relies on `findAtlasPath` handing back the tree's own nodes.
  // When true, the worktree's place also gets a `subsectionId`.
  const isPart = node !== sectionNode;
  const { label, tone } = atlasStatusStyle(node.status, "human_tree", node.hasRuntimeFault);
  // Picks the plan's portion for this route: a node at "/cart" asks for the lane "route:/cart".
  const lane = filterBlueprintToLane(plan.planMarkdown, plan.planChecklist, `route:${node.route}`);
  // Empty when the node has no route or no heading matched. The empty string hides the Plan fold
  // and lets `archive` move on to its next choice of text.
  const ownPlan = node.route && lane.matchedHeadingCount > 0 ? lane.markdown : "";

  // Archives the best text at hand: the node's own lane, else what `writtenText` finds in the
  // plan, else a bare heading, "# Cart" for a node titled "Cart". It is filed under the section's
  // slug even for a part, while title, route and files tell which part it was. It runs through
  // `notices.run`, which turns a failure into a notice.
  const archive = () => archiveSectionPlan({
    cwd,
    sectionSlug: sectionNode.slug,
    sectionTitle: `${section.title} / ${node.title}`,
    markdown: ownPlan || writtenText(plan) || `# ${node.title}\n`,
    summary: `Archived from Stage 3 (${node.route})`,
    exclusiveFiles: node.files,
  });

  return (
    <section aria-label={section.title} className="flex min-w-0 flex-1 flex-col gap-4 overflow-y-auto p-3">
      <header className="flex flex-col gap-2">
        <div className="flex items-center gap-2">
          <IconButton icon={ArrowLeft} label="All sections" size="small" onClick={onBack} className="-ml-1 @2xl:hidden" />
          <h2 className="min-w-0 truncate text-title font-semibold">{section.title}</h2>
          <Pill tone={tone}>{label}</Pill>
          <span className="min-w-0 flex-1 truncate text-right font-mono text-label text-soft">{node.route}</span>
        </div>
        <SectionParts section={sectionNode} chosenId={node.id} onChoose={chooseAtlasNode} />
        <div className="flex flex-wrap gap-2">
          <Button size="small" kind="primary" icon={MonitorPlay} onClick={onOpenLivePage}>Open live page</Button>
          <AssignMenu cwd={cwd} node={sectionNode} notices={notices} onAssign={onAssign} />
        </div>
      </header>
      <SectionPreview folder={worktree?.path ?? cwd} title={node.title} route={node.route} onPick={setPickedElement} />
      <CardAgentChat
        section={section}
        subsection={node}
        route={node.route}
        thread={thread}
        onSent={onSent}
        pickedElement={pickedElement}
        onUnpick={() => setPickedElement(null)}
      />
      <SectionWork
        place={{ cwd, sectionId: node.id, sectionRoute: node.route, planId: plan.planId, ...(isPart && { subsectionId: node.id }) }}
        worktree={worktree}
        notices={notices}
        onArchive={() => void notices.run(archive)}
        isRewinding={isRewinding}
        onRewind={hasVersions ? () => setRewinding(!isRewinding) : undefined}
      />
      {isRewinding && map.atlas.index && (
        <SurgicalRewind cwd={cwd} sections={map.atlas.index.sections} chosenSection={section.id} isOnlyFor notices={notices} onRewound={() => setRewinding(false)} />
      )}
      <div className="flex flex-col">
        <PinnedIdeas cwd={cwd} slug={sectionNode.slug} />
        {ownPlan && <Fold label="Plan"><PlanText markdown={ownPlan} /></Fold>}
        <FileNames label="Files" files={node.files} />
        <FileNames label="Planned files" files={node.ghostPlannedFiles} />
        <FileNames label="Shared with other sections" files={node.sharedSpineFiles} />
      </div>
    </section>
  );
}
