import { MessageSquare, PanelLeft } from "lucide-react";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { useViewport } from "../kit/hooks/use-viewport.ts";
import { EmptyState } from "../kit/layout/EmptyState.tsx";
import { frameLayout } from "./frame-layout.ts";

export function Sidebar() {
  const isDesktop = useViewport() === "desktop";
  return (
    <>
      {isDesktop && (
        <div className="flex h-11 shrink-0 items-center gap-1 border-b border-line pr-2 pl-3">
          <h2 className="flex-1 font-medium">Chats</h2>
          <IconButton icon={PanelLeft} label="Make the sidebar narrow" onClick={() => frameLayout.setSidebarCollapsed(true)} />
        </div>
      )}
      <EmptyState icon={MessageSquare}>Your conversations will stand here.</EmptyState>
    </>
  );
}

export function SidebarRail() {
  const isDesktop = useViewport() === "desktop";
  const open = isDesktop ? () => frameLayout.setSidebarCollapsed(false) : frameLayout.openSidebarSheet;
  return (
    <div className="flex h-11 items-center justify-center border-b border-line">
      <IconButton icon={PanelLeft} label="Chats" onClick={open} />
    </div>
  );
}
