import { useEffect, useState } from "react";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { systemGuardService } from "#workbench/system-guard/system-guard-service.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { sendPanelPrompt } from "../app/send-panel-prompt.ts";
import { useWorkspacePlan } from "../app/workspace-plan.ts";
import { UnifiedCommandCenter } from "./UnifiedCommandCenter.tsx";

/** The command center beside the chat. */
export function DockedCommandCenter({ cwd }: { cwd: string }) {
  const projectName = useServiceState(shownProject, (project) => project?.name);
  const [guard, setGuard] = useState(systemGuardService.getDetail);
  useEffect(() => systemGuardService.subscribeDetail(setGuard), []);
  return (
    <UnifiedCommandCenter
      key={cwd}
      cwd={cwd}
      plan={useWorkspacePlan(cwd, projectName)}
      securityAnomalyCount={guard.securityVisibility?.anomalies?.length ?? 0}
      isPopout={false}
      onDispatchPromptToChat={sendPanelPrompt}
    />
  );
}
