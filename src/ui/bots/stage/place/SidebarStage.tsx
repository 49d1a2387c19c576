import { Suspense } from "react";
import { usePanes } from "../../../frame/use-panes.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { PaneStrip } from "../../../kit/layout/PaneStrip.tsx";
import { LaterBotStage } from "./later-bot-stage.ts";
import { roomInSidebar, stagePlace, stageSizes } from "./stage-place.ts";

/** Who the owner talks to, at the head of the sidebar. */
export function SidebarStage() {
  const { place, docked } = useServiceState(stagePlace);
  if (place !== "sidebar") return null;
  return (
    <>
      <div className="shrink-0 bg-window" style={{ height: docked }}>
        <Suspense>
          <LaterBotStage stageId="oriwen_sidebar_nebula" heightPx={docked} />
        </Suspense>
      </div>
      <PaneStrip label="Height of the stage" grows="down" {...stageSizes.docked} size={docked} onResize={(px) => stagePlace.resize("docked", px)} />
    </>
  );
}

/** At the end of the sidebar, so that the floating stage covers none of its chats. */
export function RoomForStage() {
  const height = roomInSidebar(useServiceState(stagePlace), usePanes());
  return height > 0 && <div className="shrink-0" style={{ height }} />;
}
