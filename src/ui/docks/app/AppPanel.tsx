/*
 * Shows four tabs about the project on screen, or an invitation to open one while there is no
 * path. The path drives everything: it selects the plan and the atlas to follow, and as part of
 * the React keys it rebuilds the sections, live and plans pages when the project changes. The plan
 * is read once here and handed to those three pages, so they speak of the same one.
 */
import { FolderOpen } from "lucide-react";
import { useEffect, useState } from "react";
import type { AtlasIndexSection } from "#common/operations/atlas-operations.ts";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { appAtlas, followAtlas } from "#workbench/atlas/app-atlas.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { Tabs } from "../../kit/layout/Tabs.tsx";
import { SectionsPage } from "../command-center/atlas/SectionsPage.tsx";
import { MasterPlansView } from "../command-center/MasterPlansView.tsx";
import { IdeaBucketPanel } from "../ideas/IdeaBucketPanel.tsx";
import { LivePagePanel } from "../live-page/LivePagePanel.tsx";
import { OpenProjectButton } from "../panels/OpenProjectButton.tsx";
import { dockState } from "../right-dock/dock-state.ts";
import { sendPanelPrompt } from "./send-panel-prompt.ts";
import { useWorkspacePlan } from "./workspace-plan.ts";

/**
 * One shared array, so the selector below gives the same reference each time there is no index,
 * not a fresh list per call.
 */
const noSections: AtlasIndexSection[] = [];

type Page = "sections" | "live" | "ideas" | "plans";

/** The owner's app: a map of its places, its page as it runs, and what is planned for it. */
export function AppPanel() {
  const project = useServiceState(shownProject);
  const cwd = project?.path ?? "";
  const plan = useWorkspacePlan(cwd, project?.name);
  const sections = useServiceState(appAtlas, ({ index }) => index?.sections ?? noSections);
  const fourPlansRequests = useServiceState(dockState, (dock) => dock.fourPlansRequests);
  const [answeredRequests, setAnsweredRequests] = useState(0);
  const [page, setPage] = useState<Page>("sections");
  // Set during rendering, so React starts again with "plans" before it draws the old page. A count
  // going from 0 to 1 switches once; then both are equal and the owner can leave the tab freely.
  if (answeredRequests !== fourPlansRequests) {
    setAnsweredRequests(fourPlansRequests);
    setPage("plans");
  }
  const [isLiveOpened, setLiveOpened] = useState(false);
  // Goes from false to true once and never back, so a visited live page stays mounted and is
  // merely hidden.
  if (page === "live" && !isLiveOpened) setLiveOpened(true);
  useEffect(() => followAtlas(cwd), [cwd]);

  if (!cwd) {
    return (
      <EmptyState icon={FolderOpen} action={<OpenProjectButton />}>
        Open a project, and the places of its app stand here.
      </EmptyState>
    );
  }
  return (
    <Tabs
      label="The app"
      tabs={[{ id: "sections", label: "Sections" }, { id: "live", label: "Live page" }, { id: "ideas", label: "Ideas" }, { id: "plans", label: "Four plans" }]}
      current={page}
      onChange={setPage}
    >
      {page === "sections" && <SectionsPage key={`sections ${cwd}`} cwd={cwd} plan={plan} onOpenLivePage={() => setPage("live")} />}
      {/* The app goes on running there, with all that was done in it. */}
      {isLiveOpened && (
        <div key={`live ${cwd}`} hidden={page !== "live"} className="flex min-h-0 flex-1 flex-col">
          <LivePagePanel cwd={cwd} plan={plan} />
        </div>
      )}
      {page === "ideas" && <IdeaBucketPanel cwd={cwd} sections={sections} onSendPrompt={sendPanelPrompt} />}
      {page === "plans" && <MasterPlansView key={`plans ${cwd}`} cwd={cwd} plan={plan} />}
    </Tabs>
  );
}
