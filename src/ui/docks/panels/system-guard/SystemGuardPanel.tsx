/*
 * Shows the guard's findings in three tabs, or just the machine's figures in the mini view. The
 * outer component checks that the shell can follow the guard and hands over to an inner one, which
 * subscribes to the service and holds the current tab and the VirusTotal key. The key is read
 * once, passed down to the flagged cards, and replaced when the form on the same tab saves
 * another. The same component serves the dock and a window of its own; the props decide which
 * header buttons appear.
 */
import { ExternalLink, FileDown, Maximize2, Minimize2, Pin, ShieldCheck } from "lucide-react";
import { useEffect, useState } from "react";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { systemGuardService } from "#workbench/system-guard/system-guard-service.ts";
import { readVirusTotalKey } from "#workbench/system-guard/virus-total.ts";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { shortMoment } from "../../../kit/dates.ts";
import { downloadText } from "../../../kit/download-text.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../../kit/layout/EmptyState.tsx";
import { Panel } from "../../../kit/layout/Panel.tsx";
import { StatusLine } from "../../../kit/layout/StatusLine.tsx";
import { Tabs } from "../../../kit/layout/Tabs.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { openPanelWindow } from "../open-panel-window.ts";
import type { PopoutPanelProps } from "../popout-panel.ts";
import { RestsBehindTabs } from "../RestsBehindTabs.tsx";
import { BusyProcesses } from "./BusyProcesses.tsx";
import { FlaggedProcessCard } from "./FlaggedProcessCard.tsx";
import { MachineFigures } from "./MachineFigures.tsx";
import { VirusTotalKey } from "./VirusTotalKey.tsx";

/**
 * Gives the service's detail the getState and subscribe shape that the hook takes. It stands
 * outside the component so that every render passes the same object and the subscription needn't
 * be renewed.
 */
const guardDetail = { getState: systemGuardService.getDetail, subscribe: systemGuardService.subscribeDetail };

/** How the owner's computer is, and what on it needs a look. Behind another tab it rests, and so does the guard. */
export function SystemGuardPanel(props: PopoutPanelProps) {
  // Covers both a missing bridge and a bridge without this function. Returning here means the
  // inner panel never mounts, so it neither subscribes nor reads the key.
  if (!getShellBridge()?.systemGuardFollow) return <EmptyState icon={ShieldCheck}>The guard needs the studio's program on this computer.</EmptyState>;
  // The hooks sit in the inner component, so they run only while it is mounted.
  return <RestsBehindTabs tab="system" isPopout={props.isPopout}><ShownPanel {...props} /></RestsBehindTabs>;
}

type Page = "overview" | "processes" | "trail";

function ShownPanel({ isPopout = false, isMiniHud = false, alwaysOnTop = false, onToggleAlwaysOnTop, onToggleMiniHud }: PopoutPanelProps) {
  const { heartbeat, history, flaggedProcesses, busiest, auditTrail, blindSpot } = useServiceState(guardDetail);
  // Kept above the mini view, so going back to the full view opens the same tab.
  const [page, setPage] = useState<Page>("overview");
  // Held here because the form changes it and the cards use it. Until it has been read it is "",
  // and the cards offer no lookup.
  const [virusTotalKey, setVirusTotalKey] = useState("");
  // The void keeps the promise from being returned, as React would take a returned value for a
  // cleanup function.
  useEffect(() => void readVirusTotalKey().then(setVirusTotalKey), []);

  // The service gives both text and name; the toast repeats the name so that the file can be found
  // among the downloads.
  function exportReport() {
    const { content, fileName } = systemGuardService.exportAuditReport();
    downloadText(fileName, content, "text/markdown");
    showToast(`Exported ${fileName}`);
  }

  // Throttling outranks the other states: its own reason is shown if there is one, and the time
  // only if it is known.
  const { throttled, reason, since } = heartbeat.circuitBreaker;
  // An empty history means that no sample has come yet, so the line stays neutral instead of
  // claiming full speed.
  const status = throttled ? <StatusLine tone="waiting" figures={since && `since ${shortMoment(since)}`}>{reason || "This computer is at its limit."}</StatusLine>
    : <StatusLine tone={history.length > 0 ? "done" : "neutral"}>{history.length > 0 ? "The studio works at full speed." : "Looking at this computer…"}</StatusLine>;
  // A button for staying on top or for the mini view appears only if its handler was passed. The
  // export is left out of the mini view, and a window of its own doesn't offer to open another.
  const actions = (
    <>
      {!isMiniHud && <IconButton icon={FileDown} label="Export the audit report" onClick={exportReport} />}
      {!isPopout && <IconButton icon={ExternalLink} label="Open in a window of its own" onClick={() => openPanelWindow("system")} />}
      {onToggleAlwaysOnTop && <IconButton icon={Pin} label="Keep above all windows" isPressed={alwaysOnTop} onClick={onToggleAlwaysOnTop} />}
      {onToggleMiniHud && <IconButton icon={isMiniHud ? Maximize2 : Minimize2} label={isMiniHud ? "Show everything" : "Show only the figures"} onClick={onToggleMiniHud} />}
    </>
  );
  // Only the current tab's content is mounted, so leaving the overview drops a card's hash and
  // verdict and any half-typed key, while the saved key stays. Entries of the trail are keyed by
  // time and index together, since two can share a moment.
  return (
    <div className="min-h-0 min-w-0 flex-1">
      <Panel title="System guard" actions={actions} status={status}>
        {isMiniHud ? (
          <MachineFigures history={history} isSmall />
        ) : (
          <Tabs
            label="System guard"
            tabs={[{ id: "overview", label: "Overview" }, { id: "processes", label: "Processes" }, { id: "trail", label: "What was done" }]}
            current={page}
            onChange={setPage}
          >
            <div className="flex flex-col gap-3 pt-3">
              {page === "overview" && (
                <>
                  <MachineFigures history={history} />
                  {flaggedProcesses.length === 0 && <p className="text-soft">{blindSpot || "No program needs a look."}</p>}
                  {flaggedProcesses.map((flagged) => <FlaggedProcessCard key={flagged.id} flagged={flagged} virusTotalKey={virusTotalKey} />)}
                  <VirusTotalKey saved={virusTotalKey} onSaved={setVirusTotalKey} />
                </>
              )}
              {page === "processes" && <BusyProcesses busiest={busiest} blindSpot={blindSpot} />}
              {page === "trail" && (
                <ul className="flex flex-col">
                  {auditTrail.length === 0 && <li className="text-soft">What the guard finds and what you end stands here.</li>}
                  {auditTrail.map(({ at, text }, index) => (
                    <li key={`${at} ${index}`} className="flex gap-3 border-b border-line py-1.5 last:border-0">
                      <time dateTime={new Date(at).toISOString()} className="w-28 shrink-0 text-soft tabular-nums">{shortMoment(at)}</time>
                      <span className="min-w-0 wrap-anywhere">{text}</span>
                    </li>
                  ))}
                </ul>
              )}
            </div>
          </Tabs>
        )}
      </Panel>
    </div>
  );
}
