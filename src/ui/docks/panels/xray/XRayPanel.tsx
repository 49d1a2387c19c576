import { AppWindow, FileSearch, Globe } from "lucide-react";
import { useEffect } from "react";
import { getXrayMode, onXrayModeChange, setXrayMode } from "#conversation/limits/xray-mode.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { Select } from "../../../kit/fields/Select.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Banner } from "../../../kit/layout/Banner.tsx";
import { ScrollArea } from "../../../kit/layout/ScrollArea.tsx";
import { Tabs } from "../../../kit/layout/Tabs.tsx";
import { FileTools } from "./FileTools.tsx";
import { ProgramReportView } from "./ProgramReportView.tsx";
import { WebReportView } from "./WebReportView.tsx";
import { xrayModeOptions } from "./xray-mode-options.ts";
import { dismissStatus, loadLatestReport, showXRayTab, xrayView, type XRayTab } from "./xray-view.ts";

const tabs = [
  { id: "tokens", label: "Web page", icon: Globe },
  { id: "binary", label: "Program", icon: AppWindow },
  { id: "mcp", label: "File", icon: FileSearch },
] as const;

const views: Record<XRayTab, () => React.ReactNode> = { tokens: WebReportView, binary: ProgramReportView, mcp: FileTools };
const modeInForce = { getState: getXrayMode, subscribe: onXrayModeChange };

/** What other people's apps and files are made of. */
export function XRayPanel() {
  const { tab, status } = useServiceState(xrayView, ({ tab: shown, status: news }) => ({ tab: shown, status: news }));
  const mode = useServiceState(modeInForce);
  const View = views[tab];
  useEffect(() => {
    void loadLatestReport();
    return onWindowEvent("daravor-xray-report-updated", () => {
      dismissStatus();
      void loadLatestReport();
    });
  }, []);
  return (
    <div className="flex h-full min-h-0 flex-col bg-pane">
      {status && <Banner tone={status.tone} onDismiss={dismissStatus}>{status.text}</Banner>}
      <div className="min-h-0 flex-1">
        <Tabs label="X-Ray" tabs={tabs} current={tab} onChange={showXRayTab}>
          <ScrollArea label="X-Ray report" className="flex flex-col gap-5 py-3 pr-scroll-3 pl-3">
            <View />
          </ScrollArea>
        </Tabs>
      </div>
      <div className="flex items-center gap-2 border-t border-line px-3 py-2 text-soft">
        <span className="min-w-0 flex-1">Build one like it with</span>
        <Select label="What may be taken over" options={xrayModeOptions} value={mode} onChange={(next) => setXrayMode(next)} />
      </div>
    </div>
  );
}
