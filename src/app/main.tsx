/*
 * Brings up a window in a fixed order: connect to the host, copy the store, run the first
 * services, then render. The main window renders while the rest of the studio loads behind it; a
 * popout waits for that rest first. If the host is slow, a notice takes the screen until the real
 * render replaces it in the same root. The import below stands first because modules are evaluated
 * in the order of their imports.
 */
import "./start-web-app.ts";
import { Unplug } from "lucide-react";
import { StrictMode, Suspense, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { hostPass } from "#platform/shell/host-pass.ts";
import { connectShell } from "#platform/shell/shell-bridge.ts";
import { copyStoreWithHost } from "#platform/storage/copy-with-host.ts";
import { isPanelWindow, isPopout } from "#platform/windows/main-window.ts";
import { startBehindScreen } from "#platform/later-part.ts";
import { isPopoutCompanionWindow } from "#platform/windows/companion-window.ts";
import { KitRoot } from "#ui/kit/KitRoot.tsx";
import { EmptyState } from "#ui/kit/layout/EmptyState.tsx";
import { lazyPart } from "#ui/kit/lazy-part.ts";
import "#ui/kit/theme.css";
import { AppRoot } from "./AppRoot.tsx";
import { RootErrorBoundary } from "./screens/RootErrorBoundary.tsx";
import { firstScreenStands } from "./first-screen.ts";
import { firstServices } from "./first-services.ts";
import { runServices } from "./run-services.ts";

const PopoutPanelHost = lazyPart(() => import("./screens/PopoutPanelHost.tsx").then((module) => module.PopoutPanelHost));
const CompanionWindow = lazyPart(() => import("./screens/CompanionWindow.tsx").then((module) => module.CompanionWindow));

const element = document.getElementById("root");
if (!element) throw new Error("The page has no root element.");
const root = createRoot(element);

/**
 * Set before the wait begins. A host that takes three seconds leaves the notice up for the last of
 * them.
 */
const patience = setTimeout(() => {
  const whyClosed = hostPass()
    ? "The studio's host doesn't answer. The studio opens as soon as it does."
    : "This browser has to be let in again. Open the address that the studio printed when it started.";
  root.render(
    <main className="flex h-dvh">
      <EmptyState icon={Unplug}>{whyClosed}</EmptyState>
    </main>,
  );
}, 2000);
await connectShell();
// Without this, the notice could come later and wipe out the studio.
clearTimeout(patience);
// Awaited so that the services start after the copy is done.
await copyStoreWithHost();
runServices(firstServices);
// A window of its own for one thing has no first screen: it shows all of that at once.
const studio = startBehindScreen(async () => {
  if (!isPopout()) await firstScreenStands();
  const { startStudio } = await import("./start-studio.ts");
  return startStudio;
});
// The main window must not wait here: `firstScreenStands` waits for a picture that the render
// below has yet to draw.
if (isPopout()) await studio;

root.render(
  <StrictMode>
    <KitRoot>
      <RootErrorBoundary>
        <Suspense>{whatThisWindowShows()}</Suspense>
      </RootErrorBoundary>
    </KitRoot>
  </StrictMode>,
);

/**
 * Companion windows are asked about first, then panels; whatever is neither gets the whole app.
 * The panel's name comes from the address and is empty if missing, and only `mini=1` starts it
 * small.
 */
function whatThisWindowShows(): ReactNode {
  if (isPopoutCompanionWindow()) return <CompanionWindow />;
  if (!isPanelWindow()) return <AppRoot />;
  const asked = new URLSearchParams(location.search);
  return <PopoutPanelHost panel={asked.get("popout") ?? ""} initialMiniHud={asked.get("mini") === "1"} />;
}
