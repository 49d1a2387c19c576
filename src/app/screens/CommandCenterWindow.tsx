import { useEffect, useState } from "react";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { parseBlueprintMarkdown } from "#plans/blueprint/parse-blueprint.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { sendPanelPrompt } from "#ui/docks/app/send-panel-prompt.ts";
import { UnifiedCommandCenter, type CommandCenterPlan } from "#ui/docks/command-center/UnifiedCommandCenter.tsx";
import { useServiceState } from "#ui/kit/hooks/use-service-state.ts";
import { missionControlService } from "#workbench/mission/mission-control-service.ts";
import { systemGuardService } from "#workbench/system-guard/system-guard-service.ts";

const noPlan: CommandCenterPlan = {
  planId: "MASTER_PLAN", planTitle: "Unified Command Center", planMarkdown: "", planChecklist: [],
};

/** The command center in a window of its own; its prompts go to the main window's chat. */
export function CommandCenterWindow() {
  const [mission, setMission] = useState(missionControlService.getSnapshot);
  const [guard, setGuard] = useState(systemGuardService.getDetail);
  useEffect(() => missionControlService.subscribe(setMission), []);
  useEffect(() => systemGuardService.subscribeDetail(setGuard), []);

  const settings = useServiceState(currentSettings);
  const cwd = mission.workspacePath || settings.activeProjectPath || "";
  return (
    <UnifiedCommandCenter
      {...useMasterPlan(cwd)}
      cwd={cwd}
      settings={settings}
      securityAnomalyCount={guard.securityVisibility?.anomalies?.length ?? 0}
      isPopout
      onDispatchPromptToChat={sendPanelPrompt}
    />
  );
}

function useMasterPlan(cwd: string): CommandCenterPlan {
  const [plan, setPlan] = useState(noPlan);
  useEffect(() => {
    let isCurrent = true;
    void readMasterPlan(cwd).then((read) => {
      if (isCurrent && read) setPlan(read);
    });
    return () => void (isCurrent = false);
  }, [cwd]);
  return plan;
}

async function readMasterPlan(cwd: string): Promise<CommandCenterPlan | null> {
  if (!cwd) return null;
  const answer = await getShellBridge()?.atlasReadFourPlans?.({ cwd }).catch(() => null);
  const master = answer?.ok ? answer.snapshot.plans.find(({ key }) => key === "master") : undefined;
  if (!master?.exists || !master.content) return null;
  const folderName = cwd.split(/[\\/]/).findLast(Boolean) ?? "Command Center";
  const { title, checklist } = parseBlueprintMarkdown(master.content, folderName);
  return { planId: "MASTER_PLAN", planTitle: title, planMarkdown: master.content, planChecklist: checklist };
}
