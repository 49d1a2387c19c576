import { deviceSpecMonitor } from "./local/device-spec-monitor.ts";
import { leaveGpuSlots } from "./local/gpu-slots.ts";
import { localModelHost } from "./local/local-model-host.ts";
import { tokenUsageMeter } from "./metering/token-usage-meter.ts";

/** Knows what models cost, and what this device can run itself. Gives back what ends that. */
export function startModels(): () => void {
  const stopMeter = tokenUsageMeter.start();
  deviceSpecMonitor.startFrameStallWatchdog();
  const stopHost = localModelHost.start();
  return () => {
    leaveGpuSlots();
    stopHost();
    stopMeter();
  };
}
