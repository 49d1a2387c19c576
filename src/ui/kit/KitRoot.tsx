import * as Tooltip from "radix-ui/tooltip";
import { useLayoutEffect, type ReactNode } from "react";
import { tellOfFailures } from "./overlays/tell-of-failures.ts";
import { Toasts } from "./overlays/Toasts.tsx";
import { dropStrayPresses } from "./stray-presses.ts";

/** Wraps the content of every window: what tooltips, toasts and scrolling need once. */
export function KitRoot({ children }: { children: ReactNode }) {
  useLayoutEffect(noteScrollbarWidth, []);
  useLayoutEffect(dropStrayPresses, []);
  useLayoutEffect(tellOfFailures, []);
  return (
    <Tooltip.Provider delayDuration={500} skipDelayDuration={300} disableHoverableContent>
      {children}
      <Toasts />
    </Tooltip.Provider>
  );
}

/** Scroll bars take room on some systems and lie over the content on others; no style can ask which. */
function noteScrollbarWidth() {
  const probe = document.createElement("div");
  probe.style.cssText = "position: fixed; visibility: hidden; width: 50px; overflow: auto; scrollbar-gutter: stable";
  document.body.append(probe);
  document.documentElement.style.setProperty("--scrollbar-width", `${probe.offsetWidth - probe.clientWidth}px`);
  probe.remove();
}
