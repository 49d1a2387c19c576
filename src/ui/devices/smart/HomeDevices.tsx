/*
 * Lists the televisions, hubs and watches that smartDeviceHub knows, and lets the owner look for
 * more. The list comes from the hub's state, so a scan's result is used here only to tell whether
 * anything was found. Each row sends its commands through the hub and reports the outcome as a
 * toast. The usual television is kept in the settings instead, by its ip.
 */
import { House, Power, Star, Trash2, Tv, Volume1, Volume2, Watch, type LucideIcon } from "lucide-react";
import { useEffect, useState } from "react";
import { workedBrands, type PairedDevice } from "#common/operations/smart-device-operations.ts";
import { smartDeviceHub } from "#devices/smart/smart-device-hub.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { currentSettings, updateSettings } from "#settings/settings-store.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { shortMoment } from "../../kit/dates.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

/**
 * A new device type needs an entry here, or the Record no longer type-checks.
 */
const signs: Readonly<Record<PairedDevice["type"], LucideIcon>> = { tv: Tv, hub: House, watch: Watch };
/**
 * The order here is the order of the buttons in a row. The command is what goes to the hub.
 */
const trials = [
  { command: "volume_down", label: "Quieter", icon: Volume1 },
  { command: "volume_up", label: "Louder", icon: Volume2 },
  { command: "power_off", label: "Switch off", icon: Power },
] as const;

/** What the studio has found in the network, with a few buttons to try it. */
export function HomeDevices() {
  const devices = useServiceState(smartDeviceHub, ({ pairedDevices }) => pairedDevices);
  // Choosing a usual television makes sense from the second one on. Two televisions and a hub give
  // true, and the star is then offered to the televisions but not to the hub.
  const hasSeveral = devices.filter(({ type }) => type === "tv").length > 1;
  const [isScanning, setIsScanning] = useState(false);
  const [note, setNote] = useState("");
  // An effect may return nothing but a cleanup function, so void drops the call's result.
  useEffect(() => void smartDeviceHub.refreshState(), []);

  async function scan() {
    setIsScanning(true);
    // Clears the note of the last scan, so it doesn't stand there while a new one runs.
    setNote("");
    const found = await smartDeviceHub.scanLanDevices();
    setIsScanning(false);
    setNote(found.length > 0 ? "" : "Nothing answered. Televisions have to be on, and in the same network as this computer.");
  }

  return (
    <>
      {devices.length > 0 && (
        <ul aria-label="Devices at home" className="flex flex-col gap-1">
          {devices.map((device) => <HomeDevice key={device.id} device={device} canBeUsual={hasSeveral && device.type === "tv"} />)}
        </ul>
      )}
      <Button className="self-start" isBusy={isScanning} onClick={() => void scan()}>Look for televisions and hubs</Button>
      {note && <output className="text-soft">{note}</output>}
    </>
  );
}

function HomeDevice({ device: { id, name, brand, type, ip = "", lastSeen }, canBeUsual }: { device: PairedDevice; canBeUsual: boolean }) {
  // The check for "" matters: un-starring stores "", and a device without an ip would otherwise
  // count as the usual one.
  const isUsual = useServiceState(currentSettings, ({ defaultSmartTvIp }) => ip !== "" && defaultSmartTvIp === ip);
  const [isBusy, setIsBusy] = useState(false);
  const Sign = signs[type];
  const isWorked = workedBrands.includes(brand);
  // Only a television can get the first text. One whose brand is in workedBrands, and any hub or
  // watch, shows when it was last seen.
  const about = type === "tv" && !isWorked ? "Answers by way of Home Assistant only" : `Last seen ${shortMoment(lastSeen)}`;

  // Busy belongs to this row, so its three buttons are disabled while other rows can still be
  // used.
  async function run(command: string) {
    setIsBusy(true);
    // Comes before the await, so the advice is on the screen while the command is still waiting
    // for the television.
    if (brand === "lg") showToast(`If ${name} asks whether the studio may work it, say yes there.`);
    const { ok, message } = await smartDeviceHub.controlSmartTvOrAdb({ brand, ip, command });
    setIsBusy(false);
    showToast(message, ok ? { tone: "done" } : { tone: "failed" });
  }

  return (
    <li className="flex items-center gap-2">
      <Sign aria-hidden className="size-4 shrink-0 text-soft" />
      <span className="min-w-0 flex-1">
        <span className="block truncate">{name}</span>
        <span className="block truncate text-label text-soft">{ip ? `${about} · ${ip}` : about}</span>
      </span>
      {canBeUsual && ip && (
        <IconButton
          icon={Star}
          label={`Mean ${name} by “the TV”`}
          size="small"
          isPressed={isUsual}
          onClick={() => updateSettings((settings) => ({ ...settings, defaultSmartTvIp: isUsual ? "" : ip }))}
        />
      )}
      {isWorked && trials.map(({ command, label, icon }) => (
        <IconButton key={command} icon={icon} label={`${label}: ${name}`} size="small" disabled={isBusy} onClick={() => void run(command)} />
      ))}
      {getShellBridge() && <IconButton icon={Trash2} label={`Forget ${name}`} size="small" onClick={() => smartDeviceHub.forgetDevice(id)} />}
    </li>
  );
}
