/*
 * Shows whether lite mode is on and why, and lets the owner leave that to the device or decide it
 * himself. Both the choice and the reason are worked out from the state of deviceSpecMonitor, so
 * nothing is kept here. A new choice goes to the monitor and comes back through useServiceState.
 */
import { deviceSpecMonitor, type DeviceSpec } from "#models/local/device-spec-monitor.ts";
import { SegmentedControl } from "../../kit/fields/SegmentedControl.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { SettingsSection } from "./SettingsSection.tsx";

/**
 * Typed as a full Record, so a new reason in DeviceSpec doesn't compile until it has its sentence
 * here.
 */
const reasons: Record<DeviceSpec["liteReason"], string> = {
  full_desktop: "It is off: this device is fast enough.",
  hardware_spec: "It is on: this device is a small one.",
  frame_stall_detected: "It is on: the screen stood still several times.",
  user_override: "",
};

export function LiteModeSection() {
  const { isLiteMode, liteReason } = useServiceState(deviceSpecMonitor);
  // isLiteMode alone can't tell a choice from a measurement: a small device with "hardware_spec"
  // is lite and still counts as "auto".
  const mode = liteReason !== "user_override" ? "auto" : isLiteMode ? "lite" : "full";
  return (
    <SettingsSection title="Lite mode" hint={`Nothing moves and nothing is blurred, which spares a slow device. ${reasons[liteReason]}`.trim()}>
      <SegmentedControl
        label="Lite mode"
        options={[{ value: "auto", label: "When it helps" }, { value: "lite", label: "On" }, { value: "full", label: "Off" }]}
        value={mode}
        onChange={(next) => deviceSpecMonitor.setModeOverride(next)}
      />
    </SettingsSection>
  );
}
