import { Globe, Maximize2, Minimize2, X } from "lucide-react";
import { Suspense, useEffect, useLayoutEffect, useRef, useState } from "react";
import type { RightDockTab } from "#platform/windows/dock-request.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { usePanes } from "../../frame/use-panes.ts";
import { classes } from "../../kit/classes.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { HostLostNote } from "../../kit/layout/HostLostNote.tsx";
import { PaneErrorBoundary } from "../../kit/layout/PaneErrorBoundary.tsx";
import { ApprovalCard } from "../browser/ApprovalCard.tsx";
import { BrowserPanel } from "../browser/BrowserPanel.tsx";
import { dockPanels } from "./dock-panels.ts";
import { dockState } from "./dock-state.ts";
import { DockPlaceMenu } from "./DockPlaceMenu.tsx";
import { DockTabs } from "./DockTabs.tsx";
import { followDockRequests } from "./follow-dock-requests.ts";

const besideBrowser = "relative min-h-0 min-w-0 flex-1 border-t border-line @min-[44rem]:border-t-0 @min-[44rem]:border-l";

/** The working area beside the chat. What was opened in it stays, under the tab that shows, with all that was typed there. */
export function RightDock() {
  const dockMode = useServiceState(frameLayout, (layout) => layout.dockMode);
  const tab = useServiceState(dockState, (dock) => dock.tab);
  const { dockSide, hasRoomWithChat } = usePanes();
  const isChatCovered = dockSide === "over";
  const content = useRef<HTMLDivElement>(null);
  const [openedTabs, setOpenedTabs] = useState<ReadonlySet<RightDockTab>>(new Set());
  if (dockMode !== "closed" && !openedTabs.has(tab)) setOpenedTabs(new Set(openedTabs).add(tab));
  const isSplit = useServiceState(dockState, (dock) => dock.isSplit) && tab === "platform";
  const browserShare = useServiceState(dockState, (dock) => dock.browserShare);
  const isBrowserShown = tab === "screen" || isSplit;

  useEffect(followDockRequests, []);
  useLayoutEffect(() => {
    // With the focus on nothing, what the owner still types would go into the chat.
    if (document.activeElement?.closest("#dock-content [inert], #dock-content [hidden]")) content.current?.focus();
  }, [tab]);

  return (
    <>
      <div className="yields-to-keyboard flex h-bar shrink-0 items-center gap-1 border-b border-line px-2">
        <DockTabs />
        {tab === "platform" && (
          <IconButton
            icon={Globe}
            label={isSplit ? "Hide the browser" : "Show the browser beside it"}
            isPressed={isSplit}
            onClick={() => dockState.update((dock) => ({ ...dock, isSplit: !isSplit }))}
          />
        )}
        {hasRoomWithChat && (
          <>
            <DockPlaceMenu />
            {dockMode === "fullscreen" ? (
              <IconButton icon={Minimize2} label="Show the chat" keys="Esc" onClick={frameLayout.openDock} />
            ) : (
              <IconButton icon={Maximize2} label="Cover the chat" onClick={() => frameLayout.setDockMode("fullscreen")} />
            )}
          </>
        )}
        <IconButton icon={X} label="Close the dock" onClick={frameLayout.closeDock} />
      </div>
      <div className="@container flex min-h-0 flex-1 flex-col">
        <div
          ref={content}
          id="dock-content"
          role="tabpanel"
          tabIndex={-1}
          aria-label={dockPanels.get(tab)?.label}
          className={classes("relative flex min-h-0 flex-1 flex-col outline-none", isSplit && "@min-[44rem]:flex-row")}
        >
          {openedTabs.size > 0 && (
            <div
              inert={!isBrowserShown}
              className={classes("flex min-h-0 min-w-0 flex-1 flex-col", !isBrowserShown && "opacity-0")}
              style={isSplit ? { flexGrow: browserShare } : undefined}
            >
              <BrowserPanel isShown={isBrowserShown} />
            </div>
          )}
          {[...dockPanels].map(
            ([id, { label, Panel }]) =>
              Panel && openedTabs.has(id) && (
                <div
                  key={id}
                  hidden={id !== tab}
                  className={classes("flex flex-col bg-pane", isSplit && id === tab ? besideBrowser : "absolute inset-0 z-1")}
                  style={isSplit ? { flexGrow: 1 - browserShare } : undefined}
                >
                  <PaneErrorBoundary paneName={label}>
                    <Suspense fallback={<HostLostNote />}>
                      <Panel />
                    </Suspense>
                  </PaneErrorBoundary>
                </div>
              ),
          )}
          {/* Beside the dock, the chat asks. */}
          {isChatCovered && (
            <div aria-live="polite" className="absolute inset-x-3 bottom-13 z-2 mx-auto flex max-h-[calc(100%-(--spacing(18)))] max-w-96 flex-col pointer-coarse:bottom-15">
              <ApprovalCard />
            </div>
          )}
        </div>
      </div>
    </>
  );
}
