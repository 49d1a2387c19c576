import { botVoiceEngine } from "#voice/voice-engine.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Pill } from "../../kit/signs/Pill.tsx";

const signs: Partial<Record<string, string>> = { tier1_lite_mobile: "📟", tier2_flagship_mobile: "📱" };

/** What this device can speak with by itself. */
export function VoiceMachine({ onStatus }: { onStatus: (status: string) => void }) {
  const machine = useServiceState(botVoiceEngine.status, ({ hardwareProfile }) => hardwareProfile);
  if (!machine.checked) return null;
  const { hardwareTier, deviceModel, totalMemoryGb, cpuCores, hasWebGpu, installedPackLabel, mobileQ4Installed } = machine;

  function install() {
    onStatus("Installing 45 MB Q4 Mobile Neural Voice Pack in background...");
    botVoiceEngine.installMobileQ4VoicePack();
  }

  return (
    <div className="col-span-full -mt-1 flex flex-wrap items-center gap-2 text-soft">
      <span>{`${signs[hardwareTier] ?? "🖥️"} ${deviceModel} (${Math.round(totalMemoryGb)}GB RAM • ${cpuCores} Cores${hasWebGpu ? " • WebGPU" : ""})`}</span>
      <Pill>{installedPackLabel}</Pill>
      {hardwareTier === "tier2_flagship_mobile" && !mobileQ4Installed && <Button size="small" onClick={install}>📥 Install 45MB Q4 Pack</Button>}
    </div>
  );
}
