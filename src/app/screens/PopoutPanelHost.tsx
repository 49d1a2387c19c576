import { Suspense, useEffect, useState } from "react";
import { BrandConfig } from "#settings/brand-config.ts";
import { programWindowPrefix } from "#ui/docks/bridge/open-program-window.ts";
import { MissionControlPanel } from "#ui/docks/panels/mission/MissionControlPanel.tsx";
import { SystemGuardPanel } from "#ui/docks/panels/system-guard/SystemGuardPanel.tsx";
import { lazyPart } from "#ui/kit/lazy-part.ts";
import { missionControlService } from "#workbench/mission/mission-control-service.ts";
import { systemGuardService } from "#workbench/system-guard/system-guard-service.ts";
import { CommandCenterWindow } from "./CommandCenterWindow.tsx";

const ProgramWindow = lazyPart(() => import("#ui/docks/bridge/ProgramWindow.tsx").then((module) => module.ProgramWindow));

const titles: Partial<Record<string, string>> = {
  system: "System Guard & Lag Profiler",
  "command-center": "Nebula View & 5 Master Plans",
};

interface PopoutPanelHostProps {
  /** "system", "command-center", "platform:…" for a coding program, or mission control. */
  panel: string;
  initialMiniHud?: boolean;
}

/** A window of its own for one big panel. */
export function PopoutPanelHost({ panel, initialMiniHud = false }: PopoutPanelHostProps) {
  const [isMiniHud, setIsMiniHud] = useState(initialMiniHud);
  const [alwaysOnTop, setAlwaysOnTop] = useState(initialMiniHud);
  useEffect(() => {
    document.title = `${BrandConfig.appName} — ${titles[panel] ?? "Live Mission Control"}`;
  }, [panel]);

  const service = panel === "system" ? systemGuardService : missionControlService;

  function toggleAlwaysOnTop() {
    setAlwaysOnTop(!alwaysOnTop);
    void service.setPopoutAlwaysOnTop(!alwaysOnTop);
  }

  /** The small form is there to be seen beside other work. */
  function toggleMiniHud() {
    const isOnTop = alwaysOnTop || !isMiniHud;
    setIsMiniHud(!isMiniHud);
    setAlwaysOnTop(isOnTop);
    void service.setPopoutAlwaysOnTop(isOnTop, !isMiniHud);
  }

  if (panel.startsWith(programWindowPrefix)) {
    return (
      <main className="h-dvh">
        <Suspense>
          <ProgramWindow platformId={panel.slice(programWindowPrefix.length)} />
        </Suspense>
      </main>
    );
  }

  const Panel = panel === "system" ? SystemGuardPanel : MissionControlPanel;
  return (
    <main className="flex h-dvh">
      {panel === "command-center" ? (
        <CommandCenterWindow />
      ) : (
        <Panel
          isPopout
          isMiniHud={isMiniHud}
          alwaysOnTop={alwaysOnTop}
          onToggleAlwaysOnTop={toggleAlwaysOnTop}
          onToggleMiniHud={toggleMiniHud}
        />
      )}
    </main>
  );
}
