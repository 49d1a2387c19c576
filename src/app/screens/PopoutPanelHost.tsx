// Not built yet: the panels that such a window shows (command center, system guard, mission control) do not exist.
import { AppWindow } from "lucide-react";
import { useEffect } from "react";
import { BrandConfig } from "#settings/brand-config.ts";
import { EmptyState } from "#ui/kit/layout/EmptyState.tsx";

const missionControl = { title: "Live Mission Control", name: "Mission control" };
const panels: Partial<Record<string, typeof missionControl>> = {
  system: { title: "System Guard & Lag Profiler", name: "The system guard" },
  "command-center": { title: "Nebula View & 5 Master Plans", name: "The command center" },
};

/** A window of its own for one panel: "system", "command-center", or mission control. */
export function PopoutPanelHost({ panel }: { panel: string }) {
  const { title, name } = panels[panel] ?? missionControl;
  useEffect(() => {
    document.title = `${BrandConfig.appName} — ${title}`;
  }, [title]);
  return (
    <main className="flex h-dvh">
      <EmptyState icon={AppWindow}>{`${name} isn't part of the studio yet. You can close this window.`}</EmptyState>
    </main>
  );
}
