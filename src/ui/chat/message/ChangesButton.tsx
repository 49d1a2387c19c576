/*
 * Leads from a reply to the changes it made. A paired phone gets a page of its own, loaded when
 * first drawn; elsewhere a button sends a window event that opens the right dock at its
 * checkpoints.
 */
import { History } from "lucide-react";
import { Suspense } from "react";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { lazyPart } from "../../kit/lazy-part.ts";

const LookAtPage = lazyPart(() => import("../../phone/LookAtPage.tsx").then((module) => module.LookAtPage));

/** Leads to what a reply has changed in the project's files. */
export function ChangesButton({ projectId }: { projectId: string | undefined }) {
  // Read before the phone's early return, because hooks must run in the same order on each render.
  const openProjectId = useServiceState(projectHub, ({ activeProjectId }) => activeProjectId);
  if (isPairedPhone()) return <Suspense><LookAtPage projectId={projectId} /></Suspense>;
  // There he would find another project's changes.
  if (projectId !== undefined && projectId !== openProjectId) return null;
  // Also reached without a projectId: then the dock shows whatever project is open.
  return <Button size="small" icon={History} onClick={() => sendWindowEvent("daravor-open-right-dock", { tab: "checkpoints" })} className="w-fit">See or take back the changes</Button>;
}
