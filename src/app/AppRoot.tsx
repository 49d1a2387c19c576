import { BrandConfig } from "#settings/brand-config.ts";
import { BrowserPanel } from "#ui/docks/browser/BrowserPanel.tsx";
import { ChatHeader } from "#ui/frame/ChatHeader.tsx";
import { Dock } from "#ui/frame/Dock.tsx";
import { frameLayout } from "#ui/frame/frame-layout.ts";
import { MainFrame } from "#ui/frame/MainFrame.tsx";
import { Sidebar, SidebarRail } from "#ui/frame/Sidebar.tsx";
import { Button } from "#ui/kit/controls/Button.tsx";
import { useServiceState } from "#ui/kit/hooks/use-service-state.ts";

export function AppRoot() {
  return (
    <MainFrame
      sidebar={<Sidebar />}
      sidebarRail={<SidebarRail />}
      header={<ChatHeader />}
      chat={<NoChatYet />}
      dock={
        <Dock>
          <BrowserPanel />
        </Dock>
      }
    />
  );
}

function NoChatYet() {
  const isDockClosed = useServiceState(frameLayout, (layout) => layout.dockMode === "closed");
  return (
    <div className="m-auto flex flex-col items-center p-6 text-center">
      <img src="/icon.svg" alt="" className="mb-4 size-12 rounded-dialog border border-line" />
      <p className="mb-4 text-heading font-semibold tracking-tight">{BrandConfig.assistantName} can't chat yet</p>
      <Button kind="primary" inert={!isDockClosed} className="inert:invisible" onClick={frameLayout.openDock}>
        Open the browser
      </Button>
    </div>
  );
}
