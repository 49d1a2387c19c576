import type { HardwareProfile } from "#common/operations/local-model-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

let reading: Promise<HardwareProfile | null> | null = null;

/** What this machine has, and how much of its memory is free; null without a shell. Several ask when the studio starts. */
export function readHardware(): Promise<HardwareProfile | null> {
  reading ??= ask().finally(() => (reading = null));
  return reading;
}

async function ask(): Promise<HardwareProfile | null> {
  return (await getShellBridge()?.getVoiceHardwareProfile?.().catch(() => null)) ?? null;
}
