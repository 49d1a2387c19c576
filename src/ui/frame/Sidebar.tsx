/*
 * Frames the content of the sidebar and draws the narrow rail that can stand for it. Neither keeps
 * state: their buttons change frameLayout, which decides what the frame shows.
 */
import { PanelLeftClose, PanelLeftOpen, Sparkle } from "lucide-react";
import type { ReactNode } from "react";
import { BrandConfig } from "#settings/brand-config.ts";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { useViewport } from "../kit/hooks/use-viewport.ts";
import { frameLayout } from "./frame-layout.ts";

/**
 * Only a desktop gets the bar with the name and the button for folding; elsewhere the content
 * stands alone.
 */
export function Sidebar({ children }: { children: ReactNode }) {
  const isDesktop = useViewport() === "desktop";
  return (
    <>
      {isDesktop && (
        <div className="flex h-bar shrink-0 items-center gap-2 border-b border-line pr-2 pl-3">
          <Sparkle aria-hidden className="fill-accent text-accent" />
          <span className="flex-1 truncate font-semibold">{BrandConfig.studioName}</span>
          <IconButton icon={PanelLeftClose} label="Fold the sidebar" onClick={() => frameLayout.setSidebarCollapsed(true)} />
        </div>
      )}
      {children}
    </>
  );
}

export function SidebarRail() {
  const isDesktop = useViewport() === "desktop";
  // On a desktop the sidebar unfolds in its place. Elsewhere it opens as a sheet, which MainFrame
  // renders only below desktop size.
  const open = isDesktop ? () => frameLayout.setSidebarCollapsed(false) : frameLayout.openSidebarSheet;
  return (
    <div className="flex h-bar shrink-0 items-center justify-center border-b border-line">
      <IconButton icon={PanelLeftOpen} label="Open the sidebar" onClick={open} />
    </div>
  );
}
