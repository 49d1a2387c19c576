import { useEffect, useState } from "react";
import { projectHub } from "#projects/hub/project-hub.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { systemGuardService } from "#workbench/system-guard/system-guard-service.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { sendPanelPrompt } from "../app/send-panel-prompt.ts";
import { useWorkspacePlan } from "../app/workspace-plan.ts";
import { UnifiedCommandCenter } from "./UnifiedCommandCenter.tsx";

/** The command center beside the chat. */
export function DockedCommandCenter({ cwd }: { cwd: string }) {
  const projectName = useServiceState(projectHub, () => projectHub.getActiveProject()?.name);
  const settings = useServiceState(currentSettings);
  const [guard, setGuard] = useState(systemGuardService.getDetail);
  useEffect(() => systemGuardService.subscribeDetail(setGuard), []);
  return (
    <UnifiedCommandCenter
      {...useWorkspacePlan(cwd, projectName)}
      cwd={cwd}
      settings={settings}
      securityAnomalyCount={guard.securityVisibility?.anomalies?.length ?? 0}
      isPopout={false}
      onDispatchPromptToChat={sendPanelPrompt}
    />
  );
}
