/*
 * Shows the places of the project on screen as cards, and above them the approval for going live
 * when one is due. Two projects are in play: the cards follow shownProject, the approval follows
 * the project that the browser agent holds, and they may differ. Requests from a card go through
 * onSendPrompt, while an approval goes through takeLive to the deployment.
 */
import { FolderOpen, Map as MapSign, RefreshCw, TriangleAlert } from "lucide-react";
import { useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { triggerLiveServerDeployment } from "#agent/director/release/live-release.ts";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { directorRecords, getOrCreateDirectorProjectRecord } from "#projects/director/report/director-records.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import { nameWithCompany } from "#projects/hub/project-records.ts";
import type { SendPanelPrompt } from "../../../docks/app/send-panel-prompt.ts";
import { useReleaseStanding } from "../../../docks/bridge/use-release-standing.ts";
import { frameLayout } from "../../../frame/frame-layout.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { useBrowserAgent } from "../../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../../kit/layout/EmptyState.tsx";
import { ScrollArea } from "../../../kit/layout/ScrollArea.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { Spinner } from "../../../kit/signs/Spinner.tsx";
import { FingerprintApprovalCard, type LiveApproval } from "./FingerprintApprovalCard.tsx";
import { ModuleCard } from "./ModuleCard.tsx";
import { moduleRequests } from "./module-requests.ts";
import { SafePeekPanel } from "./SafePeekPanel.tsx";
import { useAtlasModuleCards } from "./use-atlas-module-cards.ts";

/** How far the owner's app is, place by place, and what waits for his yes. */
export function MobileMapView({ onSendPrompt }: { onSendPrompt: SendPanelPrompt }) {
  // The hooks below run before the early return for a missing project, because React needs the
  // same hooks in the same order on every render. That is why the paths fall back to an empty
  // string instead of ending the render sooner.
  const shown = useServiceState(shownProject);
  const projectPath = shown?.path ?? "";
  // What is ordered to go live is the project that the agent has tested, whichever the owner looks at.
  const testedProject = useBrowserAgent(({ projectInfo }) => projectInfo);
  const testedPath = testedProject?.projectPath ?? "";
  const known = projectInFolder(testedPath);
  // The selector ignores the state it is given and looks up the record of the tested project; the
  // subscription to directorRecords is there to look again when a record changes.
  const isLiveDue = useServiceState(directorRecords, () => getOrCreateDirectorProjectRecord(testedProject).activeStage === "awaiting_live_approval");
  const { cards, counts, loading, error, refresh } = useAtlasModuleCards(projectPath);
  // One card at most is open. Tapping the open card clears the id, and an id that is no longer
  // among the cards simply opens none.
  const [selectedId, setSelectedId] = useState("");

  if (!shown || !projectPath) {
    return (
      <EmptyState icon={FolderOpen} action={<Button kind="primary" onClick={() => frameLayout.showProjects(true)}>Open a project</Button>}>
        Open a project, and the places of its app stand here.
      </EmptyState>
    );
  }
  const { runQa, planNextStep } = moduleRequests(onSendPrompt);

  // The approval is keyed by the tested path, so a change of project mounts a new card. Otherwise
  // the status line or an open confirmation from the previous project would carry over to the next
  // one.
  return (
    <ScrollArea className="flex flex-col gap-3 p-3">
      {isLiveDue && (
        <ReleaseApproval key={testedPath} projectName={known ? nameWithCompany(known) : (testedProject?.projectName ?? "")} projectPath={testedPath} />
      )}
      <SafePeekPanel />
      <div className="flex items-center justify-between gap-2">
        <p className="min-w-0 text-soft tabular-nums">
          {/* The header has no room for it here. */}
          <span className="block truncate font-medium text-strong">{nameWithCompany(shown)}</span>
          {`${counts.green} built · ${counts.yellow} to test · ${counts.orange} in work · ${counts.red} planned`}
        </p>
        {loading ? <Spinner label="Reading the project" /> : <IconButton icon={RefreshCw} label="Read the project again" onClick={refresh} />}
      </div>
      {cards.length === 0 && !loading && (
        <EmptyState icon={error ? TriangleAlert : MapSign}>{error || "This project has no pages yet. Tell the chat what your app should do."}</EmptyState>
      )}
      {cards.map((card) => (
        <ModuleCard
          key={card.id}
          module={card}
          isSelected={card.id === selectedId}
          onSelect={() => setSelectedId(card.id === selectedId ? "" : card.id)}
          onRunQa={() => runQa(card)}
          onPlanNextStep={() => planNextStep(card)}
        />
      ))}
    </ScrollArea>
  );
}

function ReleaseApproval({ projectName, projectPath }: { projectName: string; projectPath: string }) {
  // Checks that aren't finished count as doubt just like a blocked release. In doubt, the card
  // asks a second time before it approves.
  const { text, isBlocked, isChecked } = useReleaseStanding(projectPath, true);
  return <FingerprintApprovalCard projectName={projectName} answers={projectPath} standing={text} isInDoubt={isBlocked || !isChecked} onApprove={(approval) => takeLive(projectPath, approval)} />;
}

/**
 * Either throws or returns true. The card catches what is thrown and shows the reason to the
 * owner, so these messages are written for him.
 */
async function takeLive(projectPath: string, { receipt, note, isOwnersHand }: LiveApproval): Promise<boolean> {
  // isOwnersHand is the isTrusted flag of the last click on the card, which the browser sets to
  // false for clicks made by a script.
  if (!isOwnersHand) throw new Error("Only your own tap takes it live.");
  // Finding his finger may have taken a while.
  if ((dockedBrowserAgent.projectInfo?.projectPath ?? "") !== projectPath) throw new Error("Another project was opened meanwhile.");
  // Toast and log entry wait for the deployment call; if it rejects, neither happens and the card
  // reports the failure. The note goes along with the order, the receipt into the agent's activity
  // log.
  showToast(await triggerLiveServerDeployment(dockedBrowserAgent, note, { source: "host_ui", userGestureTrusted: isOwnersHand }));
  dockedBrowserAgent.logActivity("direct_zerudoravoz", receipt);
  return true;
}
