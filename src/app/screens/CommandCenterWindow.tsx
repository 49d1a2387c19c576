import { useEffect, useState } from "react";
import { currentSettings } from "#settings/settings-store.ts";
import { sendPanelPrompt } from "#ui/docks/app/send-panel-prompt.ts";
import { useMasterPlan } from "#ui/docks/app/workspace-plan.ts";
import { UnifiedCommandCenter } from "#ui/docks/command-center/UnifiedCommandCenter.tsx";
import { useServiceState } from "#ui/kit/hooks/use-service-state.ts";
import { missionControlService } from "#workbench/mission/mission-control-service.ts";
import { systemGuardService } from "#workbench/system-guard/system-guard-service.ts";

const noPlan = { planId: "MASTER_PLAN", planTitle: "", planChecklist: [] };

/** The command center in a window of its own; its prompts go to the main window's chat. */
export function CommandCenterWindow() {
  const [mission, setMission] = useState(missionControlService.getSnapshot);
  const [guard, setGuard] = useState(systemGuardService.getDetail);
  useEffect(() => missionControlService.subscribe(setMission), []);
  useEffect(() => systemGuardService.subscribeDetail(setGuard), []);

  const settings = useServiceState(currentSettings);
  const cwd = mission.workspacePath || settings.activeProjectPath || "";
  const folderName = cwd.split(/[\\/]/).findLast(Boolean) ?? "";
  return (
    <UnifiedCommandCenter
      key={cwd}
      cwd={cwd}
      plan={useMasterPlan(cwd, folderName) ?? noPlan}
      securityAnomalyCount={guard.securityVisibility?.anomalies?.length ?? 0}
      isPopout
      onDispatchPromptToChat={sendPanelPrompt}
    />
  );
}
