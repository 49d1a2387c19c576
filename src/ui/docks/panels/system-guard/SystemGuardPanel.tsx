// Not built yet.
import { AppWindow } from "lucide-react";
import { EmptyState } from "../../../kit/layout/EmptyState.tsx";
import type { PopoutPanelProps } from "../popout-panel.ts";

export function SystemGuardPanel(_props: PopoutPanelProps) {
  return <EmptyState icon={AppWindow}>The system guard isn't part of the studio yet.</EmptyState>;
}
