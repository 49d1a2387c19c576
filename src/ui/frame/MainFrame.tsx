/*
 * Lays out the window: sidebar, header, chat, dock and, where there is room, the tabs of a phone.
 * Sizes and sides come from usePanes and reach the stylesheet as custom properties and data
 * attributes; what is open comes from frameLayout. Parts that are covered stay mounted and become
 * inert, so they keep their state but take no focus or clicks. The handlers here only change
 * frameLayout or open the cockpit, and the new state then renders the frame again.
 */
import { Suspense, useEffect, type CSSProperties, type ReactNode } from "react";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { countWaiting, homeMission } from "#workbench/mission/phone/home-mission.ts";
import { MobileBottomNav } from "../chat/mobile/MobileBottomNav.tsx";
import { useBackCloses } from "../kit/hooks/use-back-closes.ts";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { useViewport } from "../kit/hooks/use-viewport.ts";
import { useLaterAgent } from "../kit/later-agent.ts";
import { HostLostNote } from "../kit/layout/HostLostNote.tsx";
import { PaneStrip } from "../kit/layout/PaneStrip.tsx";
import { lazyPart } from "../kit/lazy-part.ts";
import { Sheet } from "../kit/overlays/Sheet.tsx";
import type { PaneArrangement } from "./arrange-panes.ts";
import { DockPane } from "./DockPane.tsx";
import { useUnreadChats } from "../phone/use-unread-chats.ts";
import "./frame.css";
import { frameLayout, type PhoneTab } from "./frame-layout.ts";
import { openCockpit } from "./header-buttons.tsx";
import { useKeyboardOnScreen } from "./use-keyboard-on-screen.ts";
import { usePanes } from "./use-panes.ts";

/**
 * Loaded only when a tab other than the chat is first shown; until then HostLostNote stands in its
 * place.
 */
const PhoneView = lazyPart(() => import("../chat/mobile/PhoneView.tsx").then((module) => module.PhoneView));

interface MainFrameProps {
  /** The window of one bot has none, and no other views on a phone. */
  sidebar?: ReactNode;
  /** Stands for the sidebar where there is little room. */
  sidebarRail?: ReactNode;
  /**
   * These three are needed in every window, while the sidebar and its rail may be missing.
   */
  header: ReactNode;
  chat: ReactNode;
  dock: ReactNode;
}

/** The main window: sidebar, chat and dock. */
export function MainFrame({ sidebar, sidebarRail, header, chat, dock }: MainFrameProps) {
  const { isSidebarSheetOpen, phoneTab } = useServiceState(frameLayout);
  const viewport = useViewport();
  const panes = usePanes();
  // The header, the chat and the tabs are inert then, so that the keyboard can't reach what lies
  // under the dock.
  const isDockOver = panes.isDockOpen && panes.dockSide === "over";
  const isPhone = viewport === "phone";
  // A tablet that a computer works for has no panels of its own either.
  const hasPhoneView = (isPhone || isPairedPhone()) && phoneTab !== "chat";
  // A phone keeps its tabs with the dock open; a larger paired device gives them up for it.
  const hasRoomForTabs = isPhone || (isPairedPhone() && !panes.isDockOpen);
  // The hook must stay first in this chain. Behind a condition that can be false it would be
  // skipped in some renders, which React doesn't allow. Without a sidebar there are no tabs, as in
  // the window of one bot.
  const hasTabs = !useKeyboardOnScreen() && hasRoomForTabs && Boolean(sidebar);

  // From another tab, going back leads to the chat first.
  useBackCloses(hasPhoneView, () => frameLayout.showPhoneTab("chat"));
  // Else it would open by itself when the window becomes small again.
  useEffect(() => {
    if (viewport === "desktop") frameLayout.uncoverChat();
  }, [viewport]);

  // For data-has-tabs, undefined leaves the attribute out, while false would be written as the
  // text "false" and still match a selector for its presence. The sidebar is rendered in the nav
  // unless this is a phone, and in the sheet unless this is a desktop, so a tablet may use both.
  return (
    <div
      className="frame"
      data-dock={panes.isDockOpen ? panes.dockSide : "closed"}
      data-has-tabs={hasTabs || undefined}
      style={sizesOf(panes)}
    >
      {!isPhone && sidebar && (
        <nav aria-label="Sidebar" className="frame-sidebar flex min-w-0">
          <div className="flex min-w-0 flex-1 flex-col bg-pane">{panes.isSidebarRail ? sidebarRail : sidebar}</div>
          {viewport === "desktop" ? (
            <PaneStrip
              label="Width of the sidebar"
              grows="right"
              {...panes.sidebarWidth}
              onResize={frameLayout.dragSidebarTo}
              onToggle={() => frameLayout.setSidebarCollapsed(!panes.isSidebarRail)}
            />
          ) : (
            <div className="w-px bg-line" />
          )}
        </nav>
      )}
      {viewport !== "desktop" && sidebar && (
        <Sheet isOpen={isSidebarSheetOpen} onClose={frameLayout.closeSidebarSheet} title="Chats" side="left">
          {sidebar}
        </Sheet>
      )}
      <header inert={isDockOver} className="frame-header min-w-0 border-b border-line bg-pane">
        {header}
      </header>
      <main inert={isDockOver} className="frame-chat relative flex min-h-0 min-w-0 flex-col bg-pane">
        <div inert={hasPhoneView} className="flex min-h-0 flex-1 flex-col">
          {chat}
        </div>
        {hasPhoneView && (
          <div className="absolute inset-0 z-1 flex flex-col bg-pane">
            <Suspense fallback={<HostLostNote />}>
              <PhoneView />
            </Suspense>
          </div>
        )}
      </main>
      {hasTabs && (
        <div inert={isDockOver} className="frame-tabs">
          <PhoneTabs activeTab={phoneTab} />
        </div>
      )}
      <DockPane panes={panes}>{dock}</DockPane>
    </div>
  );
}

/**
 * Counts what waits for the owner and shows it on the tabs. A pending approval adds one to the
 * unread chats: with two unread, the chat tab shows 3. The map has its own count from the home
 * mission.
 */
function PhoneTabs({ activeTab }: { activeTab: PhoneTab }) {
  const isAsked = useLaterAgent(({ pendingApproval }) => pendingApproval !== null, false);
  const waiting = useServiceState(homeMission, countWaiting);
  const unread = useUnreadChats().length;
  return (
    <MobileBottomNav
      activeTab={activeTab}
      onSelectTab={frameLayout.showPhoneTab}
      // The map in the dock needs the project's files.
      onOpenDrivingNebula={isPairedPhone() ? () => frameLayout.showPhoneTab("cockpit") : openCockpit}
      waiting={{ chat: (isAsked ? 1 : 0) + unread, map: waiting }}
    />
  );
}

/**
 * With a sidebar of 280 and a dock of 480 beside the chat, the dock is 480px wide and 100dvh high.
 * Above the chat it is as wide as the window less 280px, and its height is the one the strip sets.
 * The cast is needed because CSSProperties doesn't know custom properties.
 */
function sizesOf({ sidebarWidth, dockSide, isDockBesideChat, dockWidth, dockHeight }: PaneArrangement): CSSProperties {
  return {
    "--sidebar-width": `${sidebarWidth.size}px`,
    "--dock-width": isDockBesideChat ? `${dockWidth.size}px` : "calc(100vw - var(--sidebar-width))",
    "--dock-height": dockSide === "above" ? `${dockHeight.size}px` : "100dvh",
  } as CSSProperties;
}
