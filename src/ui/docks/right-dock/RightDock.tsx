import { Maximize2, Minimize2, X } from "lucide-react";
import { Suspense, useEffect, useState } from "react";
import { frameLayout } from "../../frame/frame-layout.ts";
import { classes } from "../../kit/classes.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { useViewport } from "../../kit/hooks/use-viewport.ts";
import { PaneErrorBoundary } from "../../kit/layout/PaneErrorBoundary.tsx";
import { BrowserPanel } from "../browser/BrowserPanel.tsx";
import { dockPanels } from "./dock-panels.ts";
import { dockState } from "./dock-state.ts";
import { DockPlaceMenu } from "./DockPlaceMenu.tsx";
import { DockTabs } from "./DockTabs.tsx";
import { followDockRequests } from "./follow-dock-requests.ts";

/** The working area beside the chat. The browser starts with the first opening and then stays, under the other tabs. */
export function RightDock() {
  const dockMode = useServiceState(frameLayout, (layout) => layout.dockMode);
  const tab = useServiceState(dockState, (dock) => dock.tab);
  const isPhone = useViewport() === "phone";
  const [wasOpened, setWasOpened] = useState(false);
  if (dockMode !== "closed" && !wasOpened) setWasOpened(true);
  useEffect(followDockRequests, []);
  const Panel = dockPanels.get(tab)?.Panel;

  return (
    <>
      <div className="flex h-bar shrink-0 items-center gap-1 border-b border-line px-2">
        <DockTabs />
        {!isPhone && (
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
      <div id="dock-content" role="tabpanel" aria-label={dockPanels.get(tab)?.label} className="relative flex min-h-0 flex-1 flex-col">
        {wasOpened && (
          <div inert={Panel !== undefined} className={classes("flex min-h-0 flex-1 flex-col", Panel && "opacity-0")}>
            <BrowserPanel isShown={!Panel} />
          </div>
        )}
        {wasOpened && Panel && (
          <div className="absolute inset-0 z-1 flex flex-col bg-pane">
            <PaneErrorBoundary key={tab}>
              <Suspense>
                <Panel />
              </Suspense>
            </PaneErrorBoundary>
          </div>
        )}
      </div>
    </>
  );
}
