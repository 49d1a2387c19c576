// Not built yet.
import { AppWindow } from "lucide-react";
import { EmptyState } from "../../../kit/layout/EmptyState.tsx";
import type { DockWorkspacePlan } from "../../app/workspace-plan.ts";

interface SectionsPageProps {
  cwd: string;
  plan: DockWorkspacePlan;
  onOpenLivePage: () => void;
}

export function SectionsPage(_props: SectionsPageProps) {
  return <EmptyState icon={AppWindow}>This isn't part of the studio yet.</EmptyState>;
}
