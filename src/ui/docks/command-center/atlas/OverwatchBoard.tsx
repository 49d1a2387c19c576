/*
 * Puts the list of sections beside the detail of the chosen one and runs what the owner starts
 * there. The choice itself lives outside: `chooseAtlasNode` sets it, and it comes back through
 * `useAppMap` as `activeCardId`, from which path, section and node are worked out at each render.
 * The board keeps the chat threads, the spoken status and one set of notices, which it shares with
 * the detail so that their actions report in the same banner.
 */
import { Volume2 } from "lucide-react";
import { useState } from "react";
import { counted } from "#common/text/counted.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import type { DroppedAtlasCard } from "#workbench/atlas/atlas-drop.ts";
import { findAtlasPath } from "#workbench/atlas/atlas-subtree.ts";
import type { AtlasNode } from "#workbench/atlas/atlas-types.ts";
import { chooseAtlasNode } from "#workbench/atlas/card-of-node.ts";
import { classes } from "../../../kit/classes.ts";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import type { DockWorkspacePlan } from "../../app/workspace-plan.ts";
import { assignSection, type AssignableBot } from "./assign-section.ts";
import { BotDropBar } from "./BotDropBar.tsx";
import type { CardChatMessage } from "./CardAgentChat.tsx";
import { NoticeBanner, useNotices } from "./Notice.tsx";
import { overwatchStatus, speakStatus } from "./overwatch-status.ts";
import { SectionDetail } from "./SectionDetail.tsx";
import { SectionList } from "./SectionList.tsx";
import { useAppMap } from "./use-app-map.ts";

interface OverwatchBoardProps {
  cwd: string;
  plan: DockWorkspacePlan;
  onOpenLivePage: () => void;
  /** Takes what is assigned here, in place of the board. */
  onDropAssign?: (bot: AssignableBot, card: DroppedAtlasCard) => void;
}

/**
 * Per thread, not for the whole board: the 21st message of a thread pushes out its first.
 */
const keptMessages = 20;

/** The sections of the owner's app, and all that he can do with the one he has chosen. */
export function OverwatchBoard({ cwd, plan, onOpenLivePage, onDropAssign }: OverwatchBoardProps) {
  const map = useAppMap();
  const { sections, nodes, activeCardId, atlas } = map;
  const notices = useNotices();
  const [threads, setThreads] = useState<Record<string, readonly CardChatMessage[]>>({});
  const [status, setStatus] = useState("");
  // Where there is no room for both, the section covers the list.
  const [isListCovered, setIsListCovered] = useState(false);

  // Runs from the section down to the chosen node. With the section itself chosen, both ends are
  // the same entry; with nothing found, `node` and `section` are undefined and the hint takes the
  // place of the detail.
  const path = findAtlasPath(nodes.human_tree, activeCardId);
  const node = path.at(-1);
  const section = sections.find(({ id }) => id === path[0]?.id);
  // A section and its parts have separate threads, since the node's id is in the key: section "a"
  // with part "b" gives "a::b", the section as a whole "a::a".
  const threadKey = `${section?.id}::${node?.id}`;

  function choose(chosen: AtlasNode) {
    chooseAtlasNode(chosen);
    // It was about the section before.
    if (!notices.isBusy) notices.dismiss();
    setIsListCovered(true);
  }

  // Used by the drop bar and the detail alike. With `onDropAssign` the caller takes over and no
  // notice is raised here; otherwise the outcome shows in the banner.
  function assign(bot: AssignableBot, card: DroppedAtlasCard) {
    if (onDropAssign) onDropAssign(bot, card);
    else void notices.run(() => assignSection({ cwd, planId: plan.planId }, bot, card));
  }

  // The text is made at the moment of the press and does not follow later changes. A second press
  // clears it. Speech that fails is ignored, because the text is on screen anyway.
  function toggleStatus() {
    const text = status ? "" : overwatchStatus(projectOnScreen()?.name || plan.planTitle, sections, atlas.worktrees);
    setStatus(text);
    if (text) void speakStatus(text).catch(() => {});
  }

  // Works from the latest threads, so two messages in quick succession are both kept. The key is
  // that of the render which made the callback, so an answer goes to the thread it was sent from.
  const keep = (message: CardChatMessage) => {
    setThreads((all) => ({ ...all, [threadKey]: [...(all[threadKey] ?? []), message].slice(-keptMessages) }));
  };

  return (
    <div className="@container relative flex min-h-0 flex-1 flex-col">
      <NoticeBanner {...notices} />
      <div className="flex min-h-0 flex-1">
        <div className={classes("min-w-0 flex-1 flex-col overflow-y-auto @2xl:flex @2xl:max-w-64 @2xl:border-r @2xl:border-line", section && isListCovered ? "hidden" : "flex")}>
          <div className="flex items-center justify-between gap-2 pt-2 pr-2 pl-4">
            <h2 className="caps">{counted(sections.length, "section")}</h2>
            <IconButton icon={Volume2} size="small" label="How does it stand?" isPressed={status !== ""} onClick={toggleStatus} />
          </div>
          {status && <p className="px-4 pt-1 pb-2 text-soft">{status}</p>}
          <SectionList sections={sections} nodes={nodes.human_tree} chosenId={section?.id} onChoose={choose} />
        </div>
        {section && node ? (
          <div className={classes("min-w-0 flex-1 @2xl:flex", isListCovered ? "flex" : "hidden")}>
            <SectionDetail
              key={section.id}
              cwd={cwd}
              plan={plan}
              map={map}
              section={section}
              node={node}
              notices={notices}
              thread={threads[threadKey] ?? []}
              onSent={keep}
              onAssign={assign}
              onOpenLivePage={onOpenLivePage}
              onBack={() => setIsListCovered(false)}
            />
          </div>
        ) : (
          <p className="m-auto hidden max-w-72 p-6 text-center text-balance text-soft @2xl:block">Choose a section to see it run, and say what should change in it.</p>
        )}
      </div>
      <BotDropBar onAssign={assign} />
    </div>
  );
}
