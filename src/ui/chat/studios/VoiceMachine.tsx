/*
 * Shows the hardware that the voice engine has found and which local voice is installed or still
 * to be had. Hardware and suitable model come from the engine's status, the list of models from
 * its own hook, and the row for fetching a model appears only if the bot speaks locally and the
 * model is missing.
 */
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { SpeechModelRow } from "../../docks/settings/voice/SpeechModelRow.tsx";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Pill } from "../../kit/signs/Pill.tsx";
import { canUseSpeechModels, hasLocalVoice, localVoiceFor, useSpeechModels } from "../voice/speech-models.ts";

/**
 * A tier without an entry gets the desktop sign when rendering.
 */
const signs: Partial<Record<string, string>> = { tier1_lite_mobile: "📟", tier2_flagship_mobile: "📱" };

interface VoiceMachineProps {
  /** The bot speaks with a voice of this device. */
  isLocal: boolean;
  onStatus: (status: string) => void;
}

/** What this device can speak with by itself. */
export function VoiceMachine({ isLocal, onStatus }: VoiceMachineProps) {
  const machine = useServiceState(botVoiceEngine.status, ({ hardwareProfile }) => hardwareProfile);
  // Null as long as the status does not allow speech models; no model is then looked for below.
  const suited = useServiceState(botVoiceEngine.status, (status) => (canUseSpeechModels(status) ? localVoiceFor(status) : null));
  const models = useSpeechModels();
  // Nothing is shown until the hardware has been checked. The hooks stay above this line so that
  // they run on each render.
  if (!machine.checked) return null;
  const { hardwareTier, deviceModel, totalMemoryGb, cpuCores, hasWebGpu, installedPackLabel, mobileQ4Installed } = machine;
  const isThere = hasLocalVoice(models);
  // Undefined both when a local voice is there and when no model has the suited id. In either case
  // the pill with the installed pack is shown.
  const missing = isThere ? undefined : models.find(({ id }) => id === suited);

  function install() {
    // Announced before the call, which is not awaited here.
    onStatus("Installing 92 MB Q8 Mobile Neural Voice Pack in background...");
    botVoiceEngine.installMobileQ4VoicePack();
  }

  return (
    <div className="col-span-full -mt-1 flex flex-col gap-2">
      <div className="flex flex-wrap items-center gap-2 text-soft">
        <span>{`${signs[hardwareTier] ?? "🖥️"} ${deviceModel} (${Math.round(totalMemoryGb)}GB RAM • ${cpuCores} Cores${hasWebGpu ? " • WebGPU" : ""})`}</span>
        {!missing && <Pill>{installedPackLabel}</Pill>}
        {hardwareTier === "tier2_flagship_mobile" && !mobileQ4Installed && <Button size="small" onClick={install}>📥 Install 92 MB Q8 Pack</Button>}
      </div>
      {missing && isLocal && <SpeechModelRow model={missing} name="Natural voice" purpose="Until it is on this computer, the bot speaks with your system's voice." />}
    </div>
  );
}
