import { useLayoutEffect, useState } from "react";
import { classes } from "../../kit/classes.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { PaneStrip } from "../../kit/layout/PaneStrip.tsx";
import { browserShares, dockState, setBrowserShare } from "./dock-state.ts";

/** The line between a coding program and the browser before or above it. Nothing while it has the dock for itself. */
export function SplitStrip() {
  const isSplit = useServiceState(dockState, (dock) => dock.isSplit);
  const share = useServiceState(dockState, (dock) => dock.browserShare);
  const { isRow, length } = useDockRoom();
  if (!isSplit || length === 0) return null;
  return (
    <div className={classes("absolute z-1 flex", isRow ? "inset-y-0 -left-px" : "inset-x-0 -top-px flex-col")}>
      <PaneStrip
        label={isRow ? "Width of the browser" : "Height of the browser"}
        grows={isRow ? "right" : "down"}
        size={Math.round(share * length)}
        min={Math.round(browserShares.least * length)}
        max={Math.round(browserShares.most * length)}
        onResize={(size) => setBrowserShare(size / length)}
      />
    </div>
  );
}

/** From this width on the two stand beside each other; `RightDock` lays them out. */
const rowFromRem = 44;

/** What the two share, and whether they stand beside each other in it. */
function useDockRoom() {
  const [room, setRoom] = useState({ isRow: true, length: 0 });
  useLayoutEffect(() => {
    const dock = document.getElementById("dock-content");
    if (!dock) return;
    const observer = new ResizeObserver(() => {
      const isRow = dock.clientWidth >= rowFromRem * Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
      setRoom({ isRow, length: isRow ? dock.clientWidth : dock.clientHeight });
    });
    observer.observe(dock);
    return () => observer.disconnect();
  }, []);
  return room;
}
