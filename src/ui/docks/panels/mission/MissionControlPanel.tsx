import { ExternalLink, FileDown, GitBranch, Maximize2, Minimize2, Pin, Rocket } from "lucide-react";
import { useEffect, useState } from "react";
import { tokenUsageMeter } from "#models/metering/token-usage-meter.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { missionControlService } from "#workbench/mission/mission-control-service.ts";
import { projectNameOf } from "#workbench/mission/mission-report.ts";
import type { MissionSnapshot } from "#workbench/mission/mission-snapshot.ts";
import { classes } from "../../../kit/classes.ts";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { downloadText } from "../../../kit/download-text.ts";
import { useBrowserAgent } from "../../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../../kit/layout/EmptyState.tsx";
import { Panel } from "../../../kit/layout/Panel.tsx";
import { ScrollArea } from "../../../kit/layout/ScrollArea.tsx";
import { StatusLine } from "../../../kit/layout/StatusLine.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { ProgressBar } from "../../../kit/signs/ProgressBar.tsx";
import { openPanelWindow } from "../open-panel-window.ts";
import { OpenProjectButton } from "../OpenProjectButton.tsx";
import { Patch } from "../Patch.tsx";
import type { PopoutPanelProps } from "../popout-panel.ts";
import { RestsBehindTabs } from "../RestsBehindTabs.tsx";
import { CrossBrowserQa } from "./CrossBrowserQa.tsx";
import { followMainWindow, pageOfCompany, pageOfMainWindow } from "./main-window-at-work.ts";
import { PhonePairing } from "./PhonePairing.tsx";
import { Standup } from "./Standup.tsx";

const mission = { getState: missionControlService.getSnapshot, subscribe: missionControlService.subscribe };

/** The last project flashes by before the one at hand is there. */
const glanceMs = 1000;

interface MissionControlPanelProps extends PopoutPanelProps {
  /** The workspace folder. */
  cwd?: string;
  companyEntityId?: string;
}

/** Where the work in the project stands. Behind another tab it rests, and keeps what was found and typed. */
export function MissionControlPanel({ cwd, companyEntityId, ...props }: MissionControlPanelProps) {
  useEffect(() => {
    if (cwd || companyEntityId) missionControlService.syncWorkspace(cwd ?? null, companyEntityId || "vyra_bot_studio");
  }, [cwd, companyEntityId]);
  return <RestsBehindTabs tab="mission" isPopout={props.isPopout}><ShownPanel {...props} /></RestsBehindTabs>;
}

function ShownPanel({ isPopout = false, isMiniHud = false, alwaysOnTop = false, onToggleAlwaysOnTop, onToggleMiniHud }: PopoutPanelProps) {
  const snapshot = useServiceState(mission);
  const [ownPage, studiosPage] = [useBrowserAgent(pageOfCompany), useServiceState(pageOfMainWindow)];
  const currentUrl = isPopout ? studiosPage : ownPage;
  useEffect(() => (isPopout ? followMainWindow() : undefined), [isPopout]);
  const { reportTail, progress: { build, qa } } = snapshot;
  const isWithoutProject = useServiceState(shownProject) === null && !isPopout;
  const workspacePath = isWithoutProject ? "" : snapshot.workspacePath;
  useEffect(() => {
    const shownAt = performance.now();
    return () => {
      if (performance.now() - shownAt > glanceMs) missionControlService.markSeen(workspacePath);
    };
  }, [workspacePath]);

  function exportReport() {
    const { content, fileName } = missionControlService.exportCombinedReport();
    downloadText(fileName, content, "text/markdown");
    showToast(`Exported ${fileName}`);
  }

  const actions = (
    <>
      {!isMiniHud && <IconButton icon={FileDown} label="Export the report" onClick={exportReport} />}
      {!isPopout && <IconButton icon={ExternalLink} label="Open in a window of its own" onClick={() => openPanelWindow("mission-control")} />}
      {onToggleAlwaysOnTop && <IconButton icon={Pin} label="Keep above all windows" isPressed={alwaysOnTop} onClick={onToggleAlwaysOnTop} />}
      {onToggleMiniHud && <IconButton icon={isMiniHud ? Maximize2 : Minimize2} label={isMiniHud ? "Show everything" : "Show only the figures"} onClick={onToggleMiniHud} />}
    </>
  );
  const waits = build.pausedAtReviewBeforeLive;
  const status = (
    <StatusLine tone={waits ? "waiting" : qa.failedCount > 0 ? "failed" : "neutral"} figures={isPopout ? <StudiosCost /> : <SessionCost />}>
      {waits ? "The plan is done and tested. Your word takes it live." : workspacePath ? projectNameOf(workspacePath) : "No project"}
    </StatusLine>
  );
  return (
    <div className="min-h-0 min-w-0 flex-1">
      <Panel title="Mission control" actions={actions} status={status}>
        {!workspacePath ? (
          <EmptyState icon={Rocket} action={!isPopout && <OpenProjectButton />}>Open a project, and you see here how far the work in it is.</EmptyState>
        ) : (
          <>
            <Figures snapshot={snapshot} />
            {!isMiniHud && (
              <>
                <Standup key={workspacePath} snapshot={snapshot} />
                <Digest digest={snapshot.catchUpDigest} />
                <ChangedFiles diffs={snapshot.recentDiffs} branchName={reportTail.branchName} />
                <CrossBrowserQa currentUrl={currentUrl} workspacePath={workspacePath} />
                {getShellBridge()?.missionSetRelay && <PhonePairing />}
              </>
            )}
          </>
        )}
      </Panel>
    </div>
  );
}

function SessionCost() {
  const settings = useServiceState(currentSettings);
  useServiceState(tokenUsageMeter, ({ sessionRecords }) => sessionRecords);
  const { sessionCostUsd = 0 } = tokenUsageMeter.getBurnSummary(settings.activeProvider, settings.activeModel ?? "", settings);
  return <Cost usd={sessionCostUsd} />;
}

function StudiosCost() {
  const context = useServiceState(missionControlService.clientContext);
  return context && <Cost usd={context.sessionCost.sessionUsd} />;
}

function Cost({ usd }: { usd: number }) {
  return <span title="What this session's replies cost">{`$${usd.toFixed(usd < 1 ? 3 : 2)}`}</span>;
}

function Figures({ snapshot: { isRead, reportTail, progress: { build, qa } } }: { snapshot: MissionSnapshot }) {
  const checked = qa.passedCount + qa.failedCount;
  if (!isRead) return <p className="text-soft">Looking through the project…</p>;
  return (
    <dl className="flex flex-col gap-2">
      <Figure label="Branch">{reportTail.branchName ? <><GitBranch aria-hidden className="mr-1 inline size-3.5" />{reportTail.branchName}</> : "None"}</Figure>
      <Figure label="Plan">
        {build.totalSteps === 0 ? "No plan at work" : (
          <span className="flex items-center gap-3">
            <span className="w-24"><ProgressBar label="Steps of the plan" value={build.doneSteps / build.totalSteps} /></span>
            {`${build.doneSteps} of ${build.totalSteps} steps`}
          </span>
        )}
      </Figure>
      <Figure label="Pages checked">
        {checked === 0 ? "None yet" : <span data-tone={qa.failedCount > 0 ? "failed" : "done"} className="text-tone">{`${qa.passedCount} fine, ${qa.failedCount} with errors`}</span>}
      </Figure>
    </dl>
  );
}

function Figure({ label, children }: { label: string; children: React.ReactNode }) {
  return (
    <div className="flex gap-3">
      <dt className="w-28 shrink-0 text-soft">{label}</dt>
      <dd className="min-w-0">{children}</dd>
    </div>
  );
}

function Digest({ digest }: { digest: MissionSnapshot["catchUpDigest"] }) {
  if (!digest) return null;
  return (
    <section className="flex flex-col gap-1">
      <h3 className="caps pt-2">{digest.headline}</h3>
      <ul className="list-disc pl-4">{digest.items.slice(0, 12).map((item, index) => <li key={index}>{item}</li>)}</ul>
    </section>
  );
}

function ChangedFiles({ diffs, branchName }: { diffs: MissionSnapshot["recentDiffs"]; branchName: string | null }) {
  const [path, setPath] = useState("");
  const shown = diffs.find(({ filePath }) => filePath === path) ?? diffs[0];
  if (!branchName) return null;
  return (
    <section className="flex flex-col gap-1">
      <h3 className="caps pt-2">Changed since the last commit</h3>
      {!shown && <p className="text-soft">Nothing.</p>}
      <ul>
        {diffs.map(({ filePath, additions, deletions }) => (
          <li key={filePath}>
            <button
              type="button"
              aria-pressed={filePath === shown?.filePath}
              onClick={() => setPath(filePath)}
              className={classes("flex min-h-control w-full items-center gap-2 rounded-control px-2 text-left hover:bg-hover", filePath === shown?.filePath && "bg-hover")}
            >
              <span className="min-w-0 flex-1 truncate font-mono text-code">{filePath}</span>
              <span className="text-label tabular-nums"><span data-tone="done" className="text-tone">{`+${additions}`}</span> <span data-tone="failed" className="text-tone">{`−${deletions}`}</span></span>
            </button>
            {/* Below a long list, nobody would see that it has changed. */}
            {filePath === shown?.filePath && <ScrollArea label={`Changes in ${filePath}`} className="max-h-96"><Patch patch={shown.patch} /></ScrollArea>}
          </li>
        ))}
      </ul>
    </section>
  );
}
