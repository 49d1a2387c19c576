// Not built yet.
import { AppWindow } from "lucide-react";
import { EmptyState } from "../../../kit/layout/EmptyState.tsx";
import type { PopoutPanelProps } from "../popout-panel.ts";

export function MissionControlPanel(_props: PopoutPanelProps & { cwd?: string; companyEntityId?: string }) {
  return <EmptyState icon={AppWindow}>Mission control isn't part of the studio yet.</EmptyState>;
}
