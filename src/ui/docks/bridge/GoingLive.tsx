/*
 * Lets the owner choose between automatic and confirmed release, and order a release at once. Each
 * click in the section first notes whether the browser calls it a real user action, and both
 * orders carry that note along as their origin. Pushing live passes through a confirmation that
 * names the server and the current standing. Refusals and errors end in a toast.
 */
import { useRef, useState } from "react";
import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { setProjectDirectorReleaseMode, triggerLiveServerDeployment } from "#agent/director/release/live-release.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { resolveProjectServerTargets } from "#projects/director/release/server-targets.ts";
import { getOrCreateDirectorProjectRecord } from "#projects/director/report/director-records.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Switch } from "../../kit/fields/Switch.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { ConfirmDialog } from "../../kit/overlays/ConfirmDialog.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { useReleaseStanding } from "./use-release-standing.ts";

/** How a tested version comes to the customers. Only the owner's own hand can do that: no script, and no word in the chat. */
export function GoingLive() {
  const project = useBrowserAgent(({ projectInfo }) => projectInfo);
  // Read from the project's record through the agent, not from the selected state, so the switch
  // shows the recorded mode and not merely the last click.
  const mode = useBrowserAgent(() => getOrCreateDirectorProjectRecord(agent.projectInfo).releaseMode);
  // A ref, not state: the click handler that follows in the same event must see the new value,
  // without waiting for a render.
  const isOwnersHand = useRef(false);
  const [isAsked, setIsAsked] = useState(false);
  const [isOrdering, setIsOrdering] = useState(false);
  const standing = useReleaseStanding(project?.projectPath ?? "", isAsked);
  const { liveServerUrl } = resolveProjectServerTargets(project);
  // A function, so the ref is read at the moment of the order and not when the component was
  // rendered.
  const origin = () => ({ source: "host_ui" as const, userGestureTrusted: isOwnersHand.current });

  async function changeMode(isAutomatic: boolean) {
    const changed = await setProjectDirectorReleaseMode(agent, isAutomatic ? "full_auto_to_live" : "review_before_live", origin());
    if (!changed.ok) showToast(changed.blockedReason, { tone: "failed" });
  }

  async function goLive() {
    // The catch below swallows a failed order after showing it, so the busy sign is cleared on
    // both paths.
    setIsOrdering(true);
    try {
      showToast(await triggerLiveServerDeployment(agent, "", origin()));
    } catch (error) {
      showToast(`The order did not get through. ${reasonOf(error)}`, { tone: "failed" });
    }
    setIsOrdering(false);
  }

  // The capture phase runs before the handlers of the buttons inside, so the note is fresh when
  // they ask for it. React passes events along the component tree, which takes in the dialog's
  // clicks too.
  return (
    <section aria-label="Going live" onClickCapture={({ isTrusted }) => void (isOwnersHand.current = isTrusted)}>
      <h3 className="caps pt-2">Going live</h3>
      <Switch
        label="Go live by itself"
        hint="When the whole plan is done and every test has passed. Otherwise you are asked."
        isOn={mode === "full_auto_to_live"}
        onChange={(isOn) => void changeMode(isOn)}
      />
      <Button className="mt-1" isBusy={isOrdering} onClick={() => setIsAsked(true)}>🚀 Push Live Now</Button>
      <ConfirmDialog
        isOpen={isAsked}
        title="Put this version online?"
        text={`Your coding program puts the project as it stands on ${liveServerUrl || "its live server"}, where your customers see it. ${standing.text}`}
        confirmLabel="Push live"
        isDangerous={standing.isBlocked}
        onConfirm={() => void goLive()}
        onClose={() => setIsAsked(false)}
      />
    </section>
  );
}
