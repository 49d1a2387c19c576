/*
 * Shows the host's state, its load as gauges and the way to the settings. One sample from
 * useHostStatus feeds it all, and figures that are missing stay undefined down to the gauge, where
 * they become a dash instead of a false 0%. A paired phone sees the home computer section in place
 * of the spend pill.
 */
import { Settings } from "lucide-react";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { HomeComputerSection } from "../../devices/phone/HomeComputerSection.tsx";
import { InstallAppButton } from "../../devices/phone/InstallAppButton.tsx";
import { SpendPill } from "../../frame/SpendPill.tsx";
import { Button } from "../../kit/controls/Button.tsx";
import { ScrollArea } from "../../kit/layout/ScrollArea.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import { RingGauge } from "./RingGauge.tsx";
import { useHostStatus } from "./use-host-status.ts";

/** How the machine at home is doing, and the way to the settings. */
export function SystemView() {
  const { label, tone, sample } = useHostStatus();
  const { cpuPct, ramUsedMb, ramTotalMb, gpuAvailable, gpuName, gpuTempC, vramUsedPct } = sample ?? {};
  // A missing or zero total gives undefined, which avoids a division by zero. A used amount of 0
  // is still a real reading; 8192 of 16384 MB gives 50.
  const ramPct = ramUsedMb !== undefined && ramTotalMb ? (100 * ramUsedMb) / ramTotalMb : undefined;
  // Missing parts are filtered out before joining, so no separator is left dangling. A temperature
  // of 0 survives, since it is already the text "0°C".
  const gpu = gpuAvailable ? [gpuName, gpuTempC !== undefined && `${Math.round(gpuTempC)}°C`].filter(Boolean).join(" · ") : "";

  const isGuest = isPairedPhone();
  return (
    <ScrollArea className="flex flex-col gap-6 p-4">
      <div className="flex items-center justify-between gap-2">
        <Pill tone={tone}>{label}</Pill>
        {!isGuest && <SpendPill />}
      </div>
      <div className="flex flex-wrap justify-evenly gap-4">
        <LoadGauge label="CPU" percent={cpuPct} />
        <LoadGauge label="RAM" percent={ramPct} />
        {gpuAvailable && <LoadGauge label="VRAM" percent={vramUsedPct} />}
      </div>
      {gpu && <p className="text-center text-soft">{gpu}</p>}
      {isGuest && <HomeComputerSection />}
      <Button icon={Settings} onClick={() => sendWindowEvent("daravor-open-right-dock", "settings")}>
        Settings
      </Button>
      <InstallAppButton />
    </ScrollArea>
  );
}

function LoadGauge({ label, percent }: { label: string; percent: number | undefined }) {
  // Judged on the unrounded figure: 74.6 is still gold though it reads 75%, 75 turns amber and 90
  // crimson.
  const accent = percent === undefined || percent < 75 ? "gold" : percent < 90 ? "amber" : "crimson";
  return (
    <RingGauge label={label} percent={percent} accent={accent} valueText={percent === undefined ? "—" : `${Math.round(percent)}%`} />
  );
}
