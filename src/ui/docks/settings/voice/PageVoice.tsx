/*
 * Offers the download of the voice that the browser computes itself, and shows how far it has got.
 * All it shows is derived from the status of botVoiceEngine; the button only starts the
 * installation there, and the new state comes back through the same status.
 */
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { ProgressBar } from "../../../kit/signs/ProgressBar.tsx";
import { SettingsSection } from "../SettingsSection.tsx";

/** The natural voice where the browser itself has to keep it and compute it. */
export function PageVoice() {
  const { profile, state, progress } = useServiceState(botVoiceEngine.status, ({ hardwareProfile, kokoroState, kokoroProgress }) => ({
    profile: hardwareProfile, state: kokoroState, progress: kokoroProgress,
  }));
  // Nothing shows until the hardware has been checked, so the offer can't flash up on a device of
  // the lite tier and vanish again.
  if (!profile.checked || profile.hardwareTier === "tier1_lite_mobile") return null;
  const hasFailed = state === "error";
  // A failure outweighs an installed pack, so the Download button returns as the way to try again.
  const isThere = profile.mobileQ4Installed && !hasFailed;
  // The progress arrives in percent and the bar gets a fraction: 45 becomes 0.45.
  return (
    <SettingsSection title="Voice in this browser" hint="What it speaks never leaves your device. Until it is here, you hear your system's voice.">
      <div className="flex items-center gap-3">
        <div className="min-w-0 flex-1">
          <p>Natural voice</p>
          <p className={hasFailed ? "text-failed" : "text-soft"}>
            {hasFailed ? "It couldn't be loaded. Try again." : "Starts more slowly than in the studio on a computer."}
          </p>
        </div>
        <span className="shrink-0 text-soft tabular-nums">{isThere && state !== "loading" ? "Is here" : "92 MB"}</span>
        {!isThere && <Button onClick={() => botVoiceEngine.installMobileQ4VoicePack()}>Download</Button>}
      </div>
      {state === "loading" && <ProgressBar label="Download" value={progress / 100} isAlive />}
    </SettingsSection>
  );
}
