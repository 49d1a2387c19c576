/*
 * Shows a project's app as one of three pages under a shared header, bot dock and notice banner,
 * with the bot roster at the side where the width allows. Local state holds only ids and choices;
 * the focused bot and the inspected place are looked up again on each render, so they follow the
 * live atlas. Clicks on the map or on a bot's places go through `inspect`, which sets the
 * inspector's target and also chooses the node in the atlas. Bots are chosen through `choose`, and
 * drops and the inspector's own assigning share `assign`, which reports in the banner.
 */
import { FolderOpen, ShieldAlert } from "lucide-react";
import { useEffect, useState } from "react";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { followAtlas } from "#workbench/atlas/app-atlas.ts";
import type { DroppedAtlasCard } from "#workbench/atlas/atlas-drop.ts";
import { findAtlasPath } from "#workbench/atlas/atlas-subtree.ts";
import type { AtlasLayer } from "#workbench/atlas/atlas-types.ts";
import { chooseAtlasNode } from "#workbench/atlas/card-of-node.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { SegmentedControl } from "../../kit/fields/SegmentedControl.tsx";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { Spinner } from "../../kit/signs/Spinner.tsx";
import type { SendPanelPrompt } from "../app/send-panel-prompt.ts";
import type { DockWorkspacePlan } from "../app/workspace-plan.ts";
import { openProgramWindow } from "../bridge/open-program-window.ts";
import { openPanelWindow } from "../panels/open-panel-window.ts";
import { assignSection, type AssignableBot } from "./atlas/assign-section.ts";
import { LayeredMap, layerOptions } from "./atlas/LayeredMap.tsx";
import { NoticeBanner, useNotices } from "./atlas/Notice.tsx";
import { useAppMap } from "./atlas/use-app-map.ts";
import { assignmentsOf, type BotDockEntry } from "./bots/bot-dock-entry.ts";
import { BotDock } from "./bots/BotDock.tsx";
import { BotRoster } from "./bots/BotRoster.tsx";
import { useDockEntries } from "./bots/use-dock-entries.ts";
import { placesOf, selectionOf, type SectionInspectorSelection } from "./inspected-section.ts";
import { MasterPlansView } from "./MasterPlansView.tsx";
import { SectionInspector } from "./SectionInspector.tsx";
import { SurgicalRewind } from "./SurgicalRewind.tsx";
import { WorkflowView } from "./WorkflowView.tsx";

interface UnifiedCommandCenterProps {
  /** The project folder, "" for none. Another project gets a command center of its own. */
  cwd: string;
  plan: Pick<DockWorkspacePlan, "planId" | "planTitle" | "planChecklist">;
  /**
   * At 0 the header has no button for it; 1 has a wording of its own.
   */
  securityAnomalyCount: number;
  /**
   * True where no chat or dock stands beside this view: the security button then opens a panel
   * window instead of sending a window event, and choosing a platform also opens its program
   * window.
   */
  isPopout: boolean;
  onDispatchPromptToChat: SendPanelPrompt;
}

/**
 * "map" also covers the workflow of a focused bot, which takes the map's place on that page.
 */
type Page = "map" | "plans" | "rewind";

/** The whole app at one look: its places, who works on them, its plans, and the way back for a single place. */
export function UnifiedCommandCenter({ cwd, plan, securityAnomalyCount, isPopout, onDispatchPromptToChat }: UnifiedCommandCenterProps) {
  const { planId, planTitle, planChecklist } = plan;
  const map = useAppMap();
  const { atlas, nodes, activeCardId } = map;
  const entries = useDockEntries();
  const notices = useNotices();
  const [page, setPage] = useState<Page>("map");
  const [layer, setLayer] = useState<AtlasLayer>("orb");
  // Kept as an id, so that a bot that leaves the entries simply no longer matches, and the map
  // comes back.
  const [focusedId, setFocusedId] = useState<string>();
  // `isOfBot` tells `findInspected` which lookup fits the id: the places of assignments, or the
  // nodes of the map. The rewind page reads the id too and takes the first node of its path, so
  // that a nested place preselects the top section it lies in; with nothing inspected it goes by
  // the active card.
  const [inspected, setInspected] = useState<{ id: string; isOfBot: boolean } | null>(null);
  // Stands above the early returns because React needs the same hooks on every render, so it runs
  // for an empty `cwd` as well. What `followAtlas` returns goes to React as the cleanup, due
  // before another folder is followed.
  useEffect(() => followAtlas(cwd), [cwd]);

  if (!cwd) return <EmptyState icon={FolderOpen}>Open a project in the studio, and its app stands here.</EmptyState>;
  // An error takes the view only while there is no index. Below this line `atlas.index` is set,
  // which the rewind page relies on.
  if (!atlas.index) return atlas.error ? <EmptyState icon={FolderOpen}>{atlas.error}</EmptyState> : <div className="m-auto"><Spinner label="Reading the project" /></div>;

  const focused = entries.find(({ id }) => id === focusedId);

  // The last node of a path is the one with the id itself. Both trees are searched, so ids from
  // either layer resolve; an empty path gives undefined.
  const nodeOf = (id: string) => findAtlasPath([...nodes.human_tree, ...nodes.architecture], id).at(-1);

  /** As the map has it by now. */
  function findInspected(): SectionInspectorSelection | undefined {
    if (!inspected) return undefined;
    // `[0]` of an empty result is undefined, so a place that the map no longer has closes the
    // inspector instead of showing old data.
    if (inspected.isOfBot) return placesOf([{ sectionId: inspected.id, route: "" }], map)[0];
    const node = nodeOf(inspected.id);
    return node && selectionOf(node);
  }

  /** What he looks at is also what he works on. */
  function inspect(id: string, { isOfBot = false } = {}) {
    // Without a matching node the atlas keeps its former choice, yet the id is still stored, since
    // a bot's place is found by the other lookup.
    const node = nodeOf(id);
    if (node) chooseAtlasNode(node);
    setInspected({ id, isOfBot });
  }

  function choose({ id, platformEntry }: BotDockEntry) {
    // A platform is handed to the relay and never becomes the focused bot; page and focus stay as
    // they are.
    if (platformEntry) {
      directPlatformRelay.focusPlatform(platformEntry);
      // Here is no chat that would turn to it.
      if (isPopout) openProgramWindow(platformEntry.id);
      return;
    }
    // Choosing the focused bot again lets go of it: with "a" focused, "a" leads back to the map
    // and "b" to the workflow of b. The page is set too, as the dock can be used from the plans or
    // the rewind page, where a workflow wouldn't show.
    setFocusedId(id === focusedId ? undefined : id);
    setPage("map");
  }

  // The callback words the success notice. The default branch name stands in only when none is
  // given, and shows only if a worktree was started: "Login" given to Ada that way reads `Assigned
  // "Login" to Ada (⚡ Parallel Git Worktree auto-enabled: isolated branch).`
  const assign = (bot: AssignableBot, card: DroppedAtlasCard) => void notices.run(() =>
    assignSection({ cwd, planId }, bot, card, ({ assignment: { sectionTitle, worktreeBranch = "isolated branch" }, parallelWorktreeTriggered }) =>
      `Assigned "${sectionTitle}" to ${bot.name}${parallelWorktreeTriggered ? ` (⚡ Parallel Git Worktree auto-enabled: ${worktreeBranch})` : ""}.`));
  // A page that was renamed or deleted is nobody's.
  const assignments = atlas.assignments.filter((assignment) => placesOf([assignment], map).length > 0);
  // Dock and roster get the same object, so focus, choosing and dropping work alike in both.
  const botList = { entries, assignments, focusedId, onChoose: choose, onDrop: assign };
  // Failed steps count in the total but not as done: three done and one failed out of five read "3
  // of 5 steps".
  const doneSteps = planChecklist.filter(({ status }) => status === "done").length;
  // Other pages hide the inspector without clearing `inspected`, so it is there again on return to
  // the map.
  const selection = page === "map" && findInspected();

  return (
    <div className="@container flex h-full min-h-0 w-full flex-col bg-pane">
      <header className="flex min-h-11 shrink-0 flex-wrap items-center gap-2 border-b border-line px-3 py-1.5">
        <h1 className="min-w-0 truncate font-semibold">{planTitle || "Unified Command Center"}</h1>
        {planChecklist.length > 0 && <span className="text-soft tabular-nums">{`${doneSteps} of ${planChecklist.length} steps`}</span>}
        <span className="flex-1" />
        {securityAnomalyCount > 0 && (
          <Button size="small" icon={ShieldAlert} onClick={() => (isPopout ? openPanelWindow("system") : sendWindowEvent("daravor-open-right-dock", "system"))}>
            {securityAnomalyCount === 1 ? "1 program to look at" : `${securityAnomalyCount} programs to look at`}
          </Button>
        )}
        <SegmentedControl<Page>
          label="Command center"
          options={[{ value: "map", label: "App" }, { value: "plans", label: "Four plans" }, { value: "rewind", label: "Take back" }]}
          value={page}
          onChange={setPage}
        />
      </header>
      <BotDock {...botList} />
      <NoticeBanner {...notices} />
      <div className="flex min-h-0 flex-1">
        <div className="flex min-w-0 flex-1 flex-col">
          {page === "map" && (focused ? (
            <WorkflowView
              bot={focused}
              places={placesOf(assignmentsOf(focused, assignments), map)}
              onInspect={({ id }) => inspect(id, { isOfBot: true })}
              onBack={() => setFocusedId(undefined)}
            />
          ) : (
            <>
              <div className="shrink-0 px-3 pt-2"><SegmentedControl<AtlasLayer> label="How to show the app" options={layerOptions} value={layer} onChange={setLayer} /></div>
              <LayeredMap map={map} layer={layer} onLayerChange={setLayer} onChoose={({ id }) => inspect(id)} />
            </>
          ))}
          {page === "plans" && <MasterPlansView cwd={cwd} plan={plan} onSendPrompt={onDispatchPromptToChat} />}
          {page === "rewind" && (
            <SurgicalRewind
              cwd={cwd}
              sections={atlas.index.sections}
              chosenSection={findAtlasPath(nodes.human_tree, inspected?.id ?? activeCardId)[0]?.id ?? null}
              notices={notices}
              onRewound={() => setPage("map")}
            />
          )}
          {selection && (
            <SectionInspector
              cwd={cwd}
              selection={selection}
              focusedBotName={focused?.name}
              notices={notices}
              onAssign={assign}
              onSendPrompt={onDispatchPromptToChat}
              onClose={() => setInspected(null)}
            />
          )}
        </div>
        <aside aria-label="Who works on what" className="hidden w-72 shrink-0 overflow-y-auto border-l border-line @min-[64rem]:block">
          <BotRoster {...botList} />
        </aside>
      </div>
    </div>
  );
}
