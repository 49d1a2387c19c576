/*
 * Fills a pop-out window with the panel that its name asks for. Coding programs and the command
 * center are drawn without the window controls; the other panels get their small form and, where
 * the platform allows it, the switch for staying on top. The small form is state of this
 * component, while staying on top is read from a shared service, so a change made there shows here
 * too.
 */
import { Suspense, useEffect, useState } from "react";
import { canBeAlwaysOnTop, isAlwaysOnTop, setPopoutAlwaysOnTop } from "#platform/windows/always-on-top.ts";
import { programWindowPrefix } from "#platform/windows/main-window.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { useServiceState } from "#ui/kit/hooks/use-service-state.ts";
import { useToday } from "#ui/kit/hooks/use-today.ts";
import { lazyPart } from "#ui/kit/lazy-part.ts";
import { CommandCenterWindow } from "./CommandCenterWindow.tsx";

/**
 * Loaded when first drawn, so a window fetches the code of its own panel and not that of the
 * others.
 */
const ProgramWindow = lazyPart(() => import("#ui/docks/bridge/ProgramWindow.tsx").then((module) => module.ProgramWindow));
const MissionControlPanel = lazyPart(() => import("#ui/docks/panels/mission/MissionControlPanel.tsx").then((module) => module.MissionControlPanel));
const SystemGuardPanel = lazyPart(() => import("#ui/docks/panels/system-guard/SystemGuardPanel.tsx").then((module) => module.SystemGuardPanel));

/**
 * Partial, because a panel may have no entry here; the title then falls back to mission control's.
 */
const titles: Partial<Record<string, string>> = {
  system: "System Guard & Lag Profiler",
  "command-center": "Nebula View & 5 Master Plans",
};

/**
 * Width and height that are asked for together with the on-top state, for the small form and the
 * whole one.
 */
const sizes = { small: { width: 300, height: 190 }, whole: { width: 460, height: 640 } };

interface PopoutPanelHostProps {
  /** "system", "command-center", "platform:…" for a coding program, or mission control. */
  panel: string;
  initialMiniHud?: boolean;
}

/** A window of its own for one big panel. */
export function PopoutPanelHost({ panel, initialMiniHud = false }: PopoutPanelHostProps) {
  const [isMiniHud, setIsMiniHud] = useState(initialMiniHud);
  const alwaysOnTop = useServiceState(isAlwaysOnTop);
  useToday();
  useEffect(() => {
    document.title = `${BrandConfig.appName} — ${titles[panel] ?? "Live Mission Control"}`;
  }, [panel]);

  /** The small form is there to be seen beside other work. */
  function toggleMiniHud() {
    // In this call isMiniHud still holds the old value, so the next line reads it as the form that
    // is being left.
    setIsMiniHud(!isMiniHud);
    // Going small always asks to stay on top and for 300 by 190. Going back keeps the on-top state
    // as it is and asks for 460 by 640, so a window that was put on top for its small form stays
    // there.
    void setPopoutAlwaysOnTop(alwaysOnTop || !isMiniHud, isMiniHud ? sizes.whole : sizes.small);
  }

  // Must come after the hooks, which React needs in the same order on each draw. What follows the
  // prefix is the platform's id.
  if (panel.startsWith(programWindowPrefix)) {
    return (
      <main className="h-dvh">
        <Suspense>
          <ProgramWindow platformId={panel.slice(programWindowPrefix.length)} />
        </Suspense>
      </main>
    );
  }

  // Any name but "system" gives mission control, an unknown one too. For "command-center" the
  // choice goes unused.
  const Panel = panel === "system" ? SystemGuardPanel : MissionControlPanel;
  return (
    <main className="flex h-dvh">
      {panel === "command-center" ? (
        <CommandCenterWindow />
      ) : (
        <Suspense>
          <Panel
            isPopout
            isMiniHud={isMiniHud}
            alwaysOnTop={alwaysOnTop}
            {...(canBeAlwaysOnTop() && { onToggleAlwaysOnTop: () => void setPopoutAlwaysOnTop(!alwaysOnTop, isMiniHud ? sizes.small : sizes.whole) })}
            onToggleMiniHud={toggleMiniHud}
          />
        </Suspense>
      )}
    </main>
  );
}
