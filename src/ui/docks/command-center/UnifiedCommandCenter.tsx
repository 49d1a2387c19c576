import { FolderOpen, ShieldAlert } from "lucide-react";
import { useEffect, useState } from "react";
import type { PlanChecklistItem } from "#common/plans/plan-record.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { listPinnedBots } from "#bots/market/list-pinned-bots.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { followAtlas } from "#workbench/atlas/app-atlas.ts";
import type { DroppedAtlasCard } from "#workbench/atlas/atlas-drop.ts";
import { findAtlasPath } from "#workbench/atlas/atlas-subtree.ts";
import type { AtlasLayer } from "#workbench/atlas/atlas-types.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { SegmentedControl } from "../../kit/fields/SegmentedControl.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { ScrollArea } from "../../kit/layout/ScrollArea.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import { Spinner } from "../../kit/signs/Spinner.tsx";
import type { SendPanelPrompt } from "../app/send-panel-prompt.ts";
import { assignSection, type AssignableBot } from "./atlas/assign-section.ts";
import { AtlasLayerZoom } from "./atlas/AtlasLayerZoom.tsx";
import { AtlasSectionTree } from "./atlas/AtlasSectionTree.tsx";
import { NoticeBanner, useNotices } from "./atlas/Notice.tsx";
import { SectionMap } from "./atlas/SectionMap.tsx";
import { useAppMap } from "./atlas/use-app-map.ts";
import { assignmentsOf, listDockEntries, type BotDockEntry } from "./bots/bot-dock-entry.ts";
import { BotDock } from "./bots/BotDock.tsx";
import { BotRoster } from "./bots/BotRoster.tsx";
import { inspectNode, inspectSection, selectionOf, type SectionInspectorSelection } from "./inspected-section.ts";
import { MasterPlansView } from "./MasterPlansView.tsx";
import { SectionInspector } from "./SectionInspector.tsx";
import { SurgicalRewind } from "./SurgicalRewind.tsx";
import { WorkflowView } from "./WorkflowView.tsx";

export interface CommandCenterPlan {
  planId: string;
  planTitle: string;
  planMarkdown: string;
  planChecklist: readonly PlanChecklistItem[];
}

interface UnifiedCommandCenterProps extends CommandCenterPlan {
  /** The project folder, "" for none. */
  cwd: string;
  settings: AppSettings;
  securityAnomalyCount: number;
  isPopout: boolean;
  onDispatchPromptToChat: SendPanelPrompt;
}

type Page = "map" | "plans" | "rewind";

/** The whole app at one look: its places, who works on them, its plans, and the way back for a single place. */
export function UnifiedCommandCenter(props: UnifiedCommandCenterProps) {
  const { cwd, planId, planTitle, planChecklist, securityAnomalyCount, onDispatchPromptToChat } = props;
  const map = useAppMap();
  const { atlas, nodes, sections, activeCardId } = map;
  const bots = useServiceState(botManager, listPinnedBots);
  const programs = useBrowserAgent(({ bridgePrograms }) => bridgePrograms);
  const entries = listDockEntries(bots, programs);
  const notices = useNotices();
  const [page, setPage] = useState<Page>("map");
  const [layer, setLayer] = useState<AtlasLayer>("orb");
  const [depth, setDepth] = useState(0);
  const [focusedId, setFocusedId] = useState<string>();
  const [inspected, setInspected] = useState<SectionInspectorSelection | null>(null);
  useEffect(() => followAtlas(cwd), [cwd]);

  if (!cwd) return <EmptyState icon={FolderOpen}>Open a project in the studio, and its app stands here.</EmptyState>;
  if (!atlas.index) return atlas.error ? <EmptyState icon={FolderOpen}>{atlas.error}</EmptyState> : <div className="m-auto"><Spinner label="Reading the project" /></div>;

  const focused = entries.find(({ id }) => id === focusedId);
  const focusedAssignments = focused ? assignmentsOf(focused, atlas.assignments) : [];
  // The map may have changed since it was chosen.
  const shownNode = inspected?.rawNode && findAtlasPath([...nodes.human_tree, ...nodes.architecture], inspected.id).at(-1);
  const selection = shownNode ? selectionOf(shownNode) : inspected;

  function choose(entry: BotDockEntry) {
    if (entry.platformEntry) {
      directPlatformRelay.focusPlatform(entry.platformEntry);
      return;
    }
    setFocusedId(entry.id === focusedId ? undefined : entry.id);
    setPage("map");
  }

  const assign = (bot: AssignableBot, card: DroppedAtlasCard) => void notices.run(() => assignSection(cwd, planId, bot, card, { namesBranch: true }));
  const botList = { entries, assignments: atlas.assignments, focusedId, onChoose: choose, onDrop: assign };
  const doneSteps = planChecklist.filter(({ status }) => status === "done").length;

  return (
    <div className="@container flex h-full min-h-0 w-full flex-col bg-pane">
      <header className="flex min-h-11 shrink-0 flex-wrap items-center gap-2 border-b border-line px-3 py-1.5">
        <h1 className="min-w-0 truncate font-semibold">{planTitle || "Unified Command Center"}</h1>
        {planChecklist.length > 0 && <span className="text-soft tabular-nums">{`${doneSteps} of ${planChecklist.length} steps`}</span>}
        <span className="flex-1" />
        {securityAnomalyCount > 0 && <Pill tone="failed" icon={ShieldAlert}>{securityAnomalyCount === 1 ? "1 program to look at" : `${securityAnomalyCount} programs to look at`}</Pill>}
        <SegmentedControl<Page>
          label="Command center"
          options={[{ value: "map", label: "Map" }, { value: "plans", label: "Four plans" }, { value: "rewind", label: "Take back" }]}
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
              focus={{
                botId: focused.id,
                botName: focused.name,
                assignedSectionIds: focusedAssignments.map(({ sectionId }) => sectionId),
                assignedRoutes: focusedAssignments.map(({ route }) => route).filter(Boolean),
              }}
              entry={focused}
              sections={sections}
              onInspect={(section) => setInspected(inspectSection(section))}
              onBack={() => setFocusedId(undefined)}
            />
          ) : (
            <AtlasLayerZoom layer={layer} onLayerChange={setLayer} onZoom={setDepth}>
              {layer === "orb" ? (
                <SectionMap label="Sections" nodes={nodes.orb} chosenId={activeCardId} depth={depth} onChoose={(node) => setInspected(inspectNode(node))} />
              ) : (
                <ScrollArea>
                  <AtlasSectionTree label="Sections" layer={layer} nodes={nodes[layer]} chosenId={activeCardId} onChoose={(node) => setInspected(inspectNode(node))} />
                </ScrollArea>
              )}
            </AtlasLayerZoom>
          ))}
          {page === "plans" && <MasterPlansView cwd={cwd} plan={{ planTitle }} onSendPrompt={onDispatchPromptToChat} />}
          {page === "rewind" && (
            <SurgicalRewind cwd={cwd} sections={atlas.index.sections} chosenSection={inspected?.id ?? activeCardId} notices={notices} onRewound={() => setPage("map")} />
          )}
          {selection && page === "map" && (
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
