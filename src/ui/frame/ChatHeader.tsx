import { Menu, PanelRightClose, PanelRightOpen } from "lucide-react";
import { BrandConfig } from "#settings/brand-config.ts";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { useViewport } from "../kit/hooks/use-viewport.ts";
import { frameLayout } from "./frame-layout.ts";

export function ChatHeader() {
  const isPhone = useViewport() === "phone";
  const isDockOpen = useServiceState(frameLayout, (layout) => layout.dockMode !== "closed");

  return (
    <div className="flex h-full items-center gap-1 px-2">
      {isPhone && <IconButton icon={Menu} label="Chats" onClick={frameLayout.openSidebarSheet} />}
      <h1 className="flex-1 truncate px-1 font-medium">{BrandConfig.assistantName}</h1>
      <IconButton
        icon={isDockOpen ? PanelRightClose : PanelRightOpen}
        label={isDockOpen ? "Close the dock" : "Open the dock"}
        aria-controls="dock"
        onClick={isDockOpen ? frameLayout.closeDock : frameLayout.openDock}
      />
    </div>
  );
}
