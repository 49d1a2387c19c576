import { BrandConfig } from "#settings/brand-config.ts";
import { BrowserPanel } from "#ui/docks/browser/BrowserPanel.tsx";
import { ChatHeader } from "#ui/frame/ChatHeader.tsx";
import { Dock } from "#ui/frame/Dock.tsx";
import { frameLayout } from "#ui/frame/frame-layout.ts";
import { MainFrame } from "#ui/frame/MainFrame.tsx";
import { Sidebar, SidebarRail } from "#ui/frame/Sidebar.tsx";
import { Button } from "#ui/kit/controls/Button.tsx";
import { EmptyState } from "#ui/kit/layout/EmptyState.tsx";
import { Globe } from "lucide-react";

export function AppRoot() {
  return (
    <MainFrame
      sidebar={<Sidebar />}
      sidebarRail={<SidebarRail />}
      header={<ChatHeader />}
      chat={
        <EmptyState
          icon={Globe}
          action={<Button onClick={() => frameLayout.setDockMode("compact")}>Open the browser</Button>}
        >
          {`${BrandConfig.assistantName} can't chat yet. Until then, browse by hand.`}
        </EmptyState>
      }
      dock={
        <Dock>
          <BrowserPanel />
        </Dock>
      }
    />
  );
}
