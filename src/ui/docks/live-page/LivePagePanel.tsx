// Not built yet.
import { AppWindow } from "lucide-react";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import type { DockWorkspacePlan } from "../app/workspace-plan.ts";

interface LivePagePanelProps {
  cwd: string;
  plan: DockWorkspacePlan;
}

export function LivePagePanel(_props: LivePagePanelProps) {
  return <EmptyState icon={AppWindow}>This isn't part of the studio yet.</EmptyState>;
}
