// Not built yet.
import { AppWindow } from "lucide-react";
import type { PlanChecklistItem } from "#common/plans/plan-record.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import type { SendPanelPrompt } from "../app/send-panel-prompt.ts";

export interface CommandCenterPlan {
  planId: string;
  planTitle: string;
  planMarkdown: string;
  planChecklist: readonly PlanChecklistItem[];
}

interface UnifiedCommandCenterProps extends CommandCenterPlan {
  /** The project folder, "" for none. */
  cwd: string;
  settings: AppSettings;
  securityAnomalyCount: number;
  isPopout: boolean;
  onDispatchPromptToChat: SendPanelPrompt;
}

export function UnifiedCommandCenter(_props: UnifiedCommandCenterProps) {
  return <EmptyState icon={AppWindow}>The command center isn't part of the studio yet. You can close this window.</EmptyState>;
}
