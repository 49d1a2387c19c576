/*
 * Shows the active game profile and lets the owner change it by hand, or by asking his console
 * what it runs. What is shown comes from the bot manager's state, while changes go through the
 * companion; the section draws the new profile when that state changes. The list of boss attacks
 * works as a set of switches for the countdown, whose call-outs are passed up through onCallOut.
 */
import { Gamepad2, Timer } from "lucide-react";
import { useState } from "react";
import type { GameCompanion } from "#bots/game/game-companion.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { smartDeviceHub } from "#devices/smart/smart-device-hub.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Checkbox } from "../../../kit/fields/Checkbox.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Pill } from "../../../kit/signs/Pill.tsx";

/** Which game it is, with its guides and the attacks of its bosses. */
export function GameProfileSection({ companion, onCallOut }: { companion: GameCompanion; onCallOut: (text: string) => void }) {
  const { gameProfiles, activeBossTimer, dualSenseName, autoSwitchGameProfiles, ps5ConsoleIp } = useServiceState(botManager);
  // The first one that isn't empty wins: the known console, then the default TV address, then
  // nothing. It is read on mounting only, so a later change of either doesn't overwrite what the
  // owner types.
  const [address, setAddress] = useState(() => ps5ConsoleIp || loadSettings().defaultSmartTvIp || "");
  const [consoleStatus, setConsoleStatus] = useState("");
  // Read anew on each render and not kept in state, so it follows a switch that the companion
  // makes by itself.
  const profile = companion.getActiveGameProfile();

  // Asks in two steps. First the companion looks for the running game; if that yields no profile,
  // the console at the given address is asked for its status, so the owner at least learns how it
  // answers.
  async function askConsole() {
    // Also out of "http://192.168.1.20/".
    const [place = address.trim()] = /\d{1,3}(?:\.\d{1,3}){3}/.exec(address) ?? [];
    const { titleName, profile: found, autoCreatedNewProfile } = await companion.checkPs5RunningTitleNow(place);
    // Gives both words of the sentence at once: a game seen for the first time reads "Detected new
    // … Auto-created & loaded", a known one "Detected running … Auto-switched to".
    const [what, deed] = autoCreatedNewProfile ? ["new", "Auto-created & loaded"] : ["running", "Auto-switched to"];
    if (found) return setConsoleStatus(`Detected ${what} PS5 game "${titleName}" — ${deed} profile "${found.gameTitle}"!`);
    // With an empty address no device is asked: status stays empty, and the general text below is
    // used.
    const status = place && (await smartDeviceHub.controlSmartTvOrAdb({ brand: "ps5", ip: place, command: "status" }));
    setConsoleStatus(status ? status.message : "No console in your network says which game it runs.");
  }

  return (
    <section aria-label="Game" className="flex flex-col gap-3">
      <Field label="Game" hint={`${profile.characterBuildName} · ${profile.platform}`}>
        <Select
          options={gameProfiles.map(({ id, gameTitle }) => ({ value: id, label: gameTitle }))}
          value={profile.id}
          onChange={(id) => void companion.selectGameProfile(id)}
        />
      </Field>
      <Checkbox
        label="While I talk with a bot for games, switch to what my console runs"
        isChecked={autoSwitchGameProfiles}
        onChange={(isOn) => void companion.setAutoSwitchGameProfiles(isOn)}
      />
      <Field label="Your console's address" hint="Only where the studio doesn't find it by itself.">
        <TextInput value={address} onChange={setAddress} placeholder="192.168.1.20" inputMode="decimal" />
      </Field>
      <div className="flex flex-wrap items-center gap-2">
        {profile.bisDatabaseUrls.map(({ name, url }) => <a key={url} href={url} target="_blank" rel="noreferrer" className="text-accent hover:underline">{name}</a>)}
        <Button size="small" icon={Gamepad2} onClick={askConsole}>Ask my console</Button>
        {dualSenseName && <Pill tone="done">{dualSenseName}</Pill>}
      </div>
      {consoleStatus && <output>{consoleStatus}</output>}
      <ul aria-label="Boss attacks" className="flex flex-col gap-2">
        {profile.bossTimers.map((timer, index) => {
          // Compared by boss and attack name, not by id. With no countdown running, the left side
          // is undefined and the row counts as stopped.
          const isRunning = activeBossTimer?.bossName === timer.bossName && activeBossTimer.attackName === timer.attackName;
          // The index is part of the key, so two timers with the same id still get different keys.
          return (
            <li key={`${timer.id} ${index}`} className="flex items-center gap-3">
              <p className="min-w-0 flex-1 truncate">{timer.bossName} <span className="text-soft">{timer.attackName}</span></p>
              {isRunning && <span role="timer" className="tabular-nums">{activeBossTimer.secondsRemaining} s</span>}
              <Button
                size="small"
                icon={Timer}
                onClick={() => (isRunning ? companion.stopBossCountdownTimer() : companion.startBossCountdownTimer(timer, (text) => {
                  // Runs when the countdown calls out, not at the click: the text goes up first,
                  // then the controller rumbles. The same button stops the countdown while this
                  // row's attack is the running one.
                  onCallOut(text);
                  companion.pulseDualSenseControllerRumble();
                }))}
              >
                {isRunning ? "Stop counting" : "It attacks now"}
              </Button>
            </li>
          );
        })}
      </ul>
    </section>
  );
}
